import { type Accidental, type Clef, clamp, pitchClass } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";

/** A pitch as a letter with an accidental. */
interface Spelling {
  /** 0 to 6 for C to B. */
  readonly degree: number;
  /** −2 (double flat) to 2 (double sharp). */
  readonly accidentalOffset: number;
  /** Pitch class, 0 for C. */
  readonly chroma: number;
  /** Of the letter: middle C is in octave 4, and so is the C flat below it. */
  readonly octave: number;
}

type Candidate = readonly [degree: number, accidentalOffset: number];

/** Semitones of the letters above C. */
const DEGREE_SEMITONES = [0, 2, 4, 5, 7, 9, 11] as const;

const [C, D, E, F, G, A, B] = [0, 1, 2, 3, 4, 5, 6] as const;

/** The ways to spell each pitch class; the first is the one of sharp keys. */
const CANDIDATES: readonly (readonly Candidate[])[] = [
  [
    [C, 0],
    [D, -2],
    [B, 1],
  ],
  [
    [C, 1],
    [D, -1],
    [B, 2],
  ],
  [
    [D, 0],
    [C, 2],
    [E, -2],
  ],
  [
    [D, 1],
    [E, -1],
    [F, -2],
  ],
  [
    [E, 0],
    [D, 2],
    [F, -1],
  ],
  [
    [F, 0],
    [E, 1],
    [G, -2],
  ],
  [
    [F, 1],
    [G, -1],
    [E, 2],
  ],
  [
    [G, 0],
    [F, 2],
    [A, -2],
  ],
  [
    [G, 1],
    [A, -1],
  ],
  [
    [A, 0],
    [G, 2],
    [B, -2],
  ],
  [
    [A, 1],
    [B, -1],
    [C, -2],
  ],
  [
    [B, 0],
    [A, 2],
    [C, -1],
  ],
];

const FLAT_DEFAULTS: readonly Candidate[] = [
  [C, 0],
  [D, -1],
  [D, 0],
  [E, -1],
  [E, 0],
  [F, 0],
  [G, -1],
  [G, 0],
  [A, -1],
  [A, 0],
  [B, -1],
  [B, 0],
];

const SHARP_ORDER: readonly number[] = [F, C, G, D, A, E, B];
const FLAT_ORDER: readonly number[] = [B, E, A, D, G, C, F];

const FORCED_OFFSETS: Readonly<Record<Accidental, number>> = {
  doubleFlat: -2,
  flat: -1,
  sharp: 1,
  doubleSharp: 2,
};

/** From a double flat to a double sharp. */
const ACCIDENTAL_GLYPHS: readonly GlyphName[] = [
  "accidentalDoubleFlat",
  "accidentalFlat",
  "accidentalNatural",
  "accidentalSharp",
  "accidentalDoubleSharp",
];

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

/** What the key signature does to a letter: 1, −1 or 0. */
function keySignatureOffset(keyAccidentals: number, degree: number): number {
  if (keyAccidentals > 0) return SHARP_ORDER.indexOf(degree) < keyAccidentals ? 1 : 0;
  return FLAT_ORDER.indexOf(degree) < -keyAccidentals ? -1 : 0;
}

export function accidentalGlyph(offset: number): GlyphName | null {
  return ACCIDENTAL_GLYPHS[offset + 2] ?? null;
}

const MOST_ACCIDENTALS = 7;

/** How each key spells each pitch class, from seven flats to seven sharps. */
const PREFERRED_SPELLINGS: readonly (readonly Candidate[])[] = Array.from(
  { length: 2 * MOST_ACCIDENTALS + 1 },
  (_, index) => {
    const key = index - MOST_ACCIDENTALS;
    return CANDIDATES.map((candidates, chroma) => {
      const inKey = candidates.find(([degree, offset]) => offset === keySignatureOffset(key, degree));
      return inKey ?? (key < 0 ? FLAT_DEFAULTS[chroma]! : candidates[0]!);
    });
  },
);

function preferredSpelling(keyAccidentals: number, chroma: number): Candidate {
  const key = clamp(keyAccidentals, -MOST_ACCIDENTALS, MOST_ACCIDENTALS);
  return PREFERRED_SPELLINGS[key + MOST_ACCIDENTALS]![chroma]!;
}

/** Spells a MIDI number in a key; a forced accidental holds where the pitch has such a spelling. */
export function resolveSpelling(keyAccidentals: number, midi: number, forced?: Accidental): Spelling {
  const chroma = pitchClass(midi);
  const wanted = forced && CANDIDATES[chroma]!.find(([, offset]) => offset === FORCED_OFFSETS[forced]);
  const [degree, accidentalOffset] = wanted ?? preferredSpelling(keyAccidentals, chroma);
  const octave = Math.floor((midi - (DEGREE_SEMITONES[degree]! + accidentalOffset)) / 12) - 1;
  return { degree, accidentalOffset, chroma, octave };
}

/**
 * The accidental to draw, null when the pitch is clear without one. `registered` is the offset last shown at
 * the same step of the bar, null when none was.
 */
export function computeAccidental(
  keyAccidentals: number,
  spelling: Spelling,
  registered: number | null,
): GlyphName | null {
  const inForce = registered ?? keySignatureOffset(keyAccidentals, spelling.degree);
  return spelling.accidentalOffset === inForce ? null : accidentalGlyph(spelling.accidentalOffset);
}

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
