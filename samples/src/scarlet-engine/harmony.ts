import type { Chord } from "@quavrelle/model";
import { chordName, type Position, positions } from "../writing/index.ts";

/** A chord as each instrument plays it. */
interface Harmony {
  /** The guitar's open voicing, and its diagram. */
  readonly open: readonly Position[];
  readonly chord: Chord;
  /** The low guitar string that riffs stay on, and the power chord above it. */
  readonly root: Position;
  readonly power: readonly Position[];
  readonly bassRoot: Position;
  readonly bassOctave: Position;
  /** The piano's right hand around middle C, and its left: the root in octaves, and a low fifth. */
  readonly keys: readonly number[];
  readonly keysBass: readonly number[];
  readonly keysFifth: number;
}

const HARMONIES = {
  Am: {
    open: positions("5/0 4/2 3/2 2/1 1/0"),
    chord: chordName("Am", [0, 1, 2, 2, 0, -1]),
    root: [5, 0],
    power: positions("5/0 4/2"),
    bassRoot: [3, 0],
    bassOctave: [1, 2],
    keys: [60, 64, 69],
    keysBass: [33, 45],
    keysFifth: 40,
  },
  F: {
    open: positions("6/1 5/3 4/3 3/2 2/1 1/1"),
    chord: { ...chordName("F", [1, 1, 2, 3, 3, 1]), barreFrets: [1] },
    root: [6, 1],
    power: positions("6/1 5/3"),
    bassRoot: [4, 1],
    bassOctave: [2, 3],
    keys: [60, 65, 69],
    keysBass: [29, 41],
    keysFifth: 36,
  },
  C: {
    open: positions("5/3 4/2 3/0 2/1 1/0"),
    chord: chordName("C", [0, 1, 0, 2, 3, -1]),
    root: [5, 3],
    power: positions("5/3 4/5"),
    bassRoot: [3, 3],
    bassOctave: [1, 5],
    keys: [60, 64, 67],
    keysBass: [36, 48],
    keysFifth: 43,
  },
  G: {
    open: positions("6/3 5/2 4/0 3/0 2/0 1/3"),
    chord: chordName("G", [3, 0, 0, 0, 2, 3]),
    root: [6, 3],
    power: positions("6/3 5/5"),
    bassRoot: [4, 3],
    bassOctave: [2, 5],
    keys: [59, 62, 67],
    keysBass: [31, 43],
    keysFifth: 38,
  },
  E: {
    open: positions("6/0 5/2 4/2 3/1 2/0 1/0"),
    chord: chordName("E", [0, 0, 1, 2, 2, 0]),
    root: [6, 0],
    power: positions("6/0 5/2"),
    bassRoot: [4, 0],
    bassOctave: [2, 2],
    keys: [59, 64, 68],
    keysBass: [28, 40],
    keysFifth: 35,
  },
  E7: {
    open: positions("6/0 5/2 4/0 3/1 2/0 1/0"),
    chord: chordName("E7", [0, 0, 1, 0, 2, 0]),
    root: [6, 0],
    power: positions("6/0 5/2"),
    bassRoot: [4, 0],
    bassOctave: [2, 2],
    keys: [59, 62, 68],
    keysBass: [28, 40],
    keysFifth: 35,
  },
  Dm: {
    open: positions("4/0 3/2 2/3 1/1"),
    chord: chordName("Dm", [1, 3, 2, 0, -1, -1]),
    root: [5, 5],
    power: positions("5/5 4/7"),
    bassRoot: [2, 0],
    bassOctave: [1, 7],
    keys: [62, 65, 69],
    keysBass: [38, 50],
    keysFifth: 45,
  },
} as const satisfies Record<string, Harmony>;

export type ChordName = keyof typeof HARMONIES;

export const harmony = (name: ChordName): Harmony => HARMONIES[name];

/** One chord for each bar of the song. */
const PLAN = `
  Am Am Am Am Am Am Am Am
  Am F  C  G  Am F  C  E7 E7
  F  G  Am E7
  Am F  C  G  C  G  Am E
  Dm Am Dm E7 F  G  Am E7
  Am F  C  G  Am F  C  G  F  G  Am E7
  Am F  C  G  F  G  Am Am
`
  .trim()
  .split(/\s+/) as readonly ChordName[];

export const harmonyAt = (barIndex: number): ChordName => PLAN[barIndex]!;

/** The chords of the bars from `from` to `to`, both included. */
export const harmonies = (from: number, to: number): readonly ChordName[] => PLAN.slice(from, to + 1);
