import type { Clef, Spelling } from "@quavrelle/model";

interface ClefPlace {
  /** Step of the C of octave 0. */
  readonly reference: number;
  /** First step of the key signature's patterns. */
  readonly keyBase: number;
  /** Step of the clef's own glyph; undefined for the middle of the staff. */
  readonly glyph: number | undefined;
}

const TREBLE: ClefPlace = { reference: 38, keyBase: 1, glyph: 6 };

const CLEF_PLACES: ReadonlyMap<Clef, ClefPlace> = new Map([
  ["g2", TREBLE],
  ["f4", { reference: 26, keyBase: 3, glyph: 2 }],
  ["c3", { reference: 32, keyBase: 2, glyph: 4 }],
  ["c4", { reference: 30, keyBase: 0, glyph: 2 }],
  ["neutral", { reference: 38, keyBase: 0, glyph: undefined }],
]);

/** A clef that a file made up counts as the treble clef. */
const placeOf = (clef: Clef): ClefPlace => CLEF_PLACES.get(clef) ?? TREBLE;

const SHARP_STEPS = [-1, 2, -2, 1, 4, 0, 3];
const FLAT_STEPS = [3, 0, 4, 1, 5, 2, 6];

/** Where a spelled pitch stands: half line gaps down from the top line. */
export function noteSteps(clef: Clef, spelling: Spelling): number {
  return placeOf(clef).reference - spelling.octave * 7 - spelling.degree;
}

/** The step at which the clef's glyph is placed. */
export function clefSteps(clef: Clef, lineCount: number): number {
  return placeOf(clef).glyph ?? Math.max(0, lineCount - 1);
}

/** The steps of a key signature's accidentals, in drawing order. */
export function keySignatureSteps(clef: Clef, keyAccidentals: number): number[] {
  const pattern = keyAccidentals > 0 ? SHARP_STEPS : FLAT_STEPS;
  return pattern.slice(0, Math.abs(keyAccidentals)).map((step) => step + placeOf(clef).keyBase);
}

/** The steps of the naturals that cancel the key before; only a key without accidentals shows them. */
export function keySignatureNaturalSteps(clef: Clef, keyAccidentals: number, previous: number): number[] {
  return keyAccidentals === 0 ? keySignatureSteps(clef, previous) : [];
}
