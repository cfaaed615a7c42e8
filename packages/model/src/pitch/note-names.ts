import type { KeyMode } from "../records/master-bar.ts";

/*
 * The one vocabulary for pitches in the whole program: a letter with "#" or "b", and the octave in which
 * 60 is C4. The score itself spells notes by its key signatures.
 */

/** The pitch classes, C first. */
export const TONE_NAMES = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"] as const;

/** 0 (C) to 11 (B), whatever the octave. */
export const pitchClass = (midi: number): number => ((midi % 12) + 12) % 12;

/** The name without the octave: 61 is "C#". */
export const midiToneName = (midi: number): string => TONE_NAMES[pitchClass(midi)] ?? "";

/** The name with the octave: 60 is "C4". */
export const midiNoteName = (midi: number): string => `${midiToneName(midi)}${Math.floor(midi / 12) - 1}`;

type StringOrder = "lowToHigh" | "highToLow";

/** The names of the open strings with their octaves; a tuning itself goes from low to high. */
export function tuningNoteNames(tuning: readonly number[], order: StringOrder): readonly string[] {
  const names = tuning.map(midiNoteName);
  return order === "lowToHigh" ? names : names.reverse();
}

/** The letters as the circle of fifths goes through them, over and over, with one more sharp each time. */
const FIFTHS = ["F", "C", "G", "D", "A", "E", "B"] as const;

/** The tonic of the key with so many sharps, or flats when negative: −2 is "Bb" in major, "G" in minor. */
export function keyTonicName(accidentals: number, mode: KeyMode): string {
  const fifth = accidentals + (mode === "minor" ? 4 : 1);
  const sharps = Math.floor(fifth / FIFTHS.length);
  return `${FIFTHS[fifth - sharps * FIFTHS.length] ?? ""}${(sharps < 0 ? "b" : "#").repeat(Math.abs(sharps))}`;
}

/** How many sharps or flats a key has: "3♯", "2♭", "0". */
export const keyAccidentalCount = (accidentals: number): string =>
  accidentals === 0 ? "0" : `${Math.abs(accidentals)}${accidentals > 0 ? "♯" : "♭"}`;
