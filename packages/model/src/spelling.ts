import { pitchClass } from "./pitch.ts";
import type { Accidental } from "./records/note.ts";
import { MOST_ACCIDENTALS } from "./time/signatures.ts";
import { clamp } from "./values.ts";

/** A pitch as a letter with an accidental. */
export interface Spelling {
  /** 0 to 6 for C to B. */
  readonly degree: number;
  /** −2 (double flat) to 2 (double sharp). */
  readonly accidentalOffset: number;
  /** Pitch class, 0 for C. */
  readonly chroma: number;
  /** Of the letter: middle C is in octave 4, and so is the C flat below it. */
  readonly octave: number;
}

/** Spells a MIDI number in a key; a forced accidental holds where the pitch has such a spelling. */
export function resolveSpelling(keyAccidentals: number, midi: number, forced?: Accidental): Spelling {
  const chroma = pitchClass(midi);
  const wanted = forced && CANDIDATES[chroma]!.find(([, offset]) => offset === FORCED_OFFSETS[forced]);
  const [degree, accidentalOffset] = wanted ?? preferredSpelling(keyAccidentals, chroma);
  const octave = Math.floor((midi - (DEGREE_SEMITONES[degree]! + accidentalOffset)) / 12) - 1;
  return { degree, accidentalOffset, chroma, octave };
}

function preferredSpelling(keyAccidentals: number, chroma: number): Candidate {
  const key = clamp(keyAccidentals, -MOST_ACCIDENTALS, MOST_ACCIDENTALS);
  return PREFERRED_SPELLINGS[key + MOST_ACCIDENTALS]![chroma]!;
}

const FORCED_OFFSETS: Readonly<Record<Accidental, number>> = {
  doubleFlat: -2,
  flat: -1,
  sharp: 1,
  doubleSharp: 2,
};

/** What the key signature does to a letter: 1, −1 or 0. */
export function keySignatureOffset(keyAccidentals: number, degree: number): number {
  if (keyAccidentals > 0) return SHARP_ORDER.indexOf(degree) < keyAccidentals ? 1 : 0;
  return FLAT_ORDER.indexOf(degree) < -keyAccidentals ? -1 : 0;
}

/**
 * The MIDI number that the key has on the next line or space above (1) or below (−1) a written one: what trills and
 * ornaments go to when no accidental stands at their sign.
 */
export function neighbourInKey(
  keyAccidentals: number,
  midi: number,
  direction: 1 | -1,
  forced?: Accidental,
): number {
  const { degree, octave } = resolveSpelling(keyAccidentals, midi, forced);
  const letter = degree + direction;
  const neighbour = (letter + DEGREE_SEMITONES.length) % DEGREE_SEMITONES.length;
  const turnOfOctave = (letter - neighbour) / DEGREE_SEMITONES.length;
  const semitones = DEGREE_SEMITONES[neighbour]! + keySignatureOffset(keyAccidentals, neighbour);
  return 12 * (octave + 1 + turnOfOctave) + semitones;
}

type Candidate = readonly [degree: number, accidentalOffset: number];

/** Semitones of the letters above C. */
const DEGREE_SEMITONES = [0, 2, 4, 5, 7, 9, 11] as const;

const [C, D, E, F, G, A, B] = [0, 1, 2, 3, 4, 5, 6] as const;

const SHARP_ORDER: readonly number[] = [F, C, G, D, A, E, B];

const FLAT_ORDER: readonly number[] = [B, E, A, D, G, C, F];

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
