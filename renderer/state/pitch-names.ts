import { type KeySignature, keyTonicName, midiNoteName, midiToneName } from "@quavrelle/model";

/*
 * Pitches as the whole window writes them, with the signs that musicians read. The page's tuning line and AI clients
 * have letters for them: "F#", "Bb".
 */

/** The name with the octave: 61 is "C♯4", or "D♭4" with flats, as keys that have any write it. */
export const noteName = (midi: number, hasFlats = false): string =>
  withSigns(hasFlats ? flattened(midiNoteName(midi)) : midiNoteName(midi));

/** The name without the octave: 61 is "C♯", or "D♭" with flats. */
export const toneName = (midi: number, hasFlats = false): string =>
  withSigns(hasFlats ? flattened(midiToneName(midi)) : midiToneName(midi));

/** A sharp as the flat of the next letter: "G#4" is "Ab4". */
const flattened = (name: string): string =>
  name.replace(/(.)#/, (_, letter: string) => `${LETTERS[LETTERS.indexOf(letter) + 1]}b`);

const LETTERS = "CDEFGAB";

/** The tonic of a key: "B♭". */
export const tonicName = ({ accidentals, mode }: KeySignature): string =>
  withSigns(keyTonicName(accidentals, mode));

const withSigns = (name: string): string => name.replace("#", "♯").replace(/(?<=[A-G])b/, "♭");
