import { midiNumberOf, type NoteModel } from "@quavrelle/model";

/** What no two notes of a beat may share: the string, the pitch or the drum. */
export function noteIdentityKey(note: NoteModel): string {
  if (note.string !== undefined) return `s${note.string}`;
  return note.articulation === undefined ? `p${midiNumberOf(note)}` : `a${note.articulation}`;
}
