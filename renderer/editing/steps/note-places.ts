import type { NoteModel } from "@quavrelle/model";

/** The MIDI number of a note that has an octave and a tone. */
export const midiNumberOf = ({ octave = 0, tone = 0 }: Pick<NoteModel, "octave" | "tone">): number =>
  octave * 12 + tone;

/** What no two notes of a beat may share: the string, the pitch or the drum. */
export function noteIdentityKey(note: NoteModel): string {
  if (note.string !== undefined) return `s${note.string}`;
  return note.articulation === undefined ? `p${midiNumberOf(note)}` : `a${note.articulation}`;
}
