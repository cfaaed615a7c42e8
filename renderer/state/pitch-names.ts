import { type KeySignature, keyTonicName, midiNoteName, midiToneName } from "@quavrelle/model";

/*
 * Pitches as the whole window writes them, with the signs that musicians read. The page's tuning line and AI clients
 * have letters for them: "F#", "Bb".
 */

/** The name with the octave: 61 is "C♯4". */
export const noteName = (midi: number): string => withSigns(midiNoteName(midi));

/** The name without the octave: 61 is "C♯". */
export const toneName = (midi: number): string => withSigns(midiToneName(midi));

/** The tonic of a key: "B♭". */
export const tonicName = ({ accidentals, mode }: KeySignature): string =>
  withSigns(keyTonicName(accidentals, mode));

const withSigns = (name: string): string => name.replace("#", "♯").replace(/(?<=[A-G])b/, "♭");
