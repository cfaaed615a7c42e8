import { harmonicPitch, type NoteModel, realValue, type TrackModel } from "@quavrelle/model";

/** The MIDI key that a note is played at; for drums the one of the kit's articulation. */
export function noteKey(track: TrackModel, note: NoteModel): number {
  const value = realValue(note, track);
  if (value === null) {
    const index = note.articulation!;
    return track.percussionArticulations?.[index]?.outputMidiNumber ?? index;
  }
  const { harmonic } = note;
  const overtone = harmonic && harmonic.type !== "natural" ? harmonicPitch(harmonic.artificialKey) : 0;
  return value + overtone - (track.transposition ?? 0);
}

/** The MIDI key that a trill alternates with; undefined without one. */
export const trillKeyOf = (track: TrackModel, note: NoteModel): number | undefined =>
  note.trill && noteKey(track, { string: note.string, fret: note.trill.fret });
