import { rowCount, rowOf } from "../table";

/** What a way of playing changes about a sound. Factors, unless a unit is named; 0 keeps the sound's own. */
export class Variant {
  readonly t60: f64;
  /** Seconds. */
  readonly longestT60: f64;
  readonly highT60: f64;
  /** Seconds. */
  readonly longestHighT60: f64;
  readonly pluckPosition: f64;
  readonly edge: f64;
  /** Seconds. */
  readonly shortestEdge: f64;
  readonly noise: f64;
  readonly secondLevel: f64;
  readonly level: f64;
  /** Seconds that a thumb or finger strikes the string, instead of plucking it. */
  readonly strike: f64;
  /** How loud the string rattles on the frets. */
  readonly fretNoise: f64;
}

const NO_LIMIT: f64 = 100;

const VARIANTS: StaticArray<f64> = [
  // T60          high T60         pluck edge          noise second level strike  frets
  1,   NO_LIMIT,  1,   NO_LIMIT,   0,    1,   0,       1,    1,     1,    0,      0, // standard
  1,   0.45,      1,   0.05,       0.1,  1.6, 0,       1.5,  0,     1.1,  0,      0, // palm mute
  1,   0.12,      1,   0.03,       0,    2,   0,       2,    0,     1.2,  0,      0, // dead
  1.3, NO_LIMIT,  1.2, NO_LIMIT,   0.28, 2,   0.0005,  1,    1,     0.85, 0,      0, // harmonic
  0.6, NO_LIMIT,  1,   NO_LIMIT,   0.22, 1,   0,       2,    1,     1,    0.0012, 0.12, // slap
  0.7, NO_LIMIT,  1,   NO_LIMIT,   0.08, 0.5, 0,       1.5,  1,     0.85, 0,      0.15, // pop
  1,   NO_LIMIT,  1,   NO_LIMIT,   0.3,  1,   0,       0.5,  1,     1,    0.0015, 0, // tap
];

export const VARIANT_COUNT: i32 = rowCount<Variant>(VARIANTS);

/** The variant of a code; an unknown one plays as usual. */
export function variantOf(code: i32): Variant {
  return rowOf<Variant>(VARIANTS, code >= 0 && code < VARIANT_COUNT ? code : 0);
}
