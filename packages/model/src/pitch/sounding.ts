import { isPitchedNote, isStringNote, midiNumberOf, type NoteModel } from "../records/note.ts";
import { harmonicPitch } from "./harmonics.ts";

/** What the pitches of strings come from: a track, or a tuning alone. */
export interface TunedStrings {
  /** Open strings, lowest first. */
  readonly tuning?: readonly number[] | undefined;
  readonly capo?: number | undefined;
}

/** The MIDI number of an open string with the capo; undefined for a string that the tuning lacks. */
export function stringTuningOf({ tuning, capo = 0 }: TunedStrings, string: number): number | undefined {
  const open = tuning?.[tuning.length - string];
  return open === undefined ? undefined : open + capo;
}

/**
 * The MIDI number that a note sounds, before the track's transposition; null for drums. A harmonic that isn't
 * natural counts as its fret: `harmonicPitch` of its position says how far above it sounds.
 */
export function realValue(note: NoteModel, strings: TunedStrings): number | null {
  if (isStringNote(note)) {
    const open = stringTuningOf(strings, note.string) ?? 0;
    // Only imported harmonics name their position: elsewhere it is the fret.
    return note.harmonic?.type === "natural"
      ? open + harmonicPitch(note.harmonic.artificialKey ?? note.fret)
      : open + note.fret;
  }
  return isPitchedNote(note) ? midiNumberOf(note) : null;
}
