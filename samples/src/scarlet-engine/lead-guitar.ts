/*
 * Writes the lead guitar part, from the opening hook to the faded last chord. Each section
 * function returns its own bars, the solo comes from its own module, and the exported function
 * joins them in song order. Positions are pairs of string and fret, with string 1 the highest.
 * Bars are placed by count alone, so rests are written out as whole bars where the guitar is
 * silent.
 */
import type { BarModel } from "@quavrelle/model";
import {
  bar,
  chordBeat,
  eighth,
  half,
  type Position,
  positions,
  quarter,
  rest,
  sixteenth,
  wholeRestBars,
  withCrescendo,
  withDynamics,
} from "../writing/index.ts";
import { soloBars } from "./lead-solo.ts";
import { bendFull, fromBelow, singing, vibrato } from "./lead-techniques.ts";

/** Two notes a third apart, the melody above. */
const thirds = (upper: Position, lower: Position): readonly Position[] => [lower, upper];

/** The tune that opens and closes the song. */
const hookBars = (): readonly BarModel[] => [
  bar([half([1, 12], singing), quarter([1, 10]), quarter([1, 8])]),
  bar([quarter([1, 8]), eighth([1, 10]), eighth([1, 8]), half([1, 5], vibrato)]),
  bar([half([1, 12], vibrato), quarter([1, 15]), quarter([1, 12])]),
  bar([half([2, 13], bendFull), quarter([2, 12]), quarter([2, 15])]),
];

/**
 * The hook again, harmonised in thirds. The constants are named after the upper note. In the
 * fourth bar the first hook bends C up to D on the second string; here the D is fretted directly
 * at 1/10, as both strings sound together.
 */
const codaHookBars = (): readonly BarModel[] => {
  const E = thirds([1, 12], [2, 13]);
  const D = thirds([1, 10], [2, 12]);
  const C = thirds([1, 8], [2, 10]);
  const A = thirds([1, 5], [2, 6]);
  const G = thirds([1, 15], [2, 17]);
  const B = thirds([1, 7], [2, 8]);
  return [
    bar([chordBeat(E, "half", vibrato), chordBeat(D, "quarter"), chordBeat(C, "quarter")]),
    bar([
      chordBeat(C, "quarter"),
      chordBeat(D, "eighth"),
      chordBeat(C, "eighth"),
      chordBeat(A, "half", vibrato),
    ]),
    bar([chordBeat(E, "half", vibrato), chordBeat(G, "quarter"), chordBeat(E, "quarter")]),
    bar([chordBeat(D, "half", vibrato), chordBeat(B, "quarter"), chordBeat(D, "quarter")]),
  ];
};

/** Mostly leaves room for the voice that the verse doesn't have. */
const verseBars = (): readonly BarModel[] => [
  ...wholeRestBars(3),
  bar([
    chordBeat(positions("1/7 2/8"), "half", { isLetRing: true }),
    chordBeat(positions("1/10 2/12"), "half", { isLetRing: true }),
  ]),
  ...wholeRestBars(3),
  bar([
    ...positions("2/5 2/6 1/4 1/5 1/7 1/5 1/4 1/5 1/7 1/8 1/10 1/7").map((place) => sixteenth(place)),
    quarter([1, 12], vibrato),
  ]),
  bar([quarter([1, 12], { slide: { out: "outDown" } }), rest("quarter"), rest("half")]),
];

/**
 * Two bars of rest and two of tremolo picking. The last holds a single half note, which fills the
 * 2/4 bar that ends this section.
 */
const preBars = (): readonly BarModel[] => {
  const tremolo = (position: Position) => half(position, undefined, { tremoloPicking: "sixteenth" });
  return [
    ...wholeRestBars(2),
    ...withCrescendo([bar([tremolo([1, 5]), tremolo([1, 8])]), bar([tremolo([1, 10])])], "crescendo"),
  ];
};

/**
 * Eight full 4/4 bars; a dotted quarter is paired with an eighth, a dotted half with a quarter.
 * The closing fret 4 is G sharp, the third of the E chord planned for that bar.
 */
const chorusBars = (): readonly BarModel[] => [
  bar([quarter([1, 12], fromBelow, { dots: 1 }), eighth([1, 10]), quarter([1, 8]), quarter([1, 10])]),
  bar([half([1, 8], vibrato), quarter([1, 5]), eighth([1, 8]), eighth([1, 13])]),
  bar([quarter([1, 12], fromBelow, { dots: 1 }), eighth([1, 10]), quarter([1, 12]), quarter([1, 15])]),
  bar([half([1, 10], vibrato, { dots: 1 }), quarter([1, 7])]),
  bar([quarter([1, 8], fromBelow), quarter([1, 12]), quarter([1, 15]), quarter([1, 12])]),
  bar([quarter([1, 10], undefined, { dots: 1 }), eighth([1, 12]), half([1, 10], vibrato)]),
  bar([quarter([1, 8]), eighth([1, 7]), eighth([1, 5]), chordBeat(positions("1/8 2/10"), "half")]),
  bar([half([1, 7], singing, { dots: 1 }), quarter([1, 4])]),
];

/**
 * Silent until the last bar, where three eighths after five eighths of rest lead into the solo.
 */
const bridgeBars = (): readonly BarModel[] =>
  withDynamics(
    [
      ...wholeRestBars(7),
      bar([rest("half"), rest("eighth"), eighth([1, 7]), eighth([1, 8]), eighth([1, 10])]),
    ],
    "mp",
  );

const codaBars = (): readonly BarModel[] => {
  // A quarter struck hard, then three quarters of silence, to fall together with the stops of the
  // piano and the rhythm guitar.
  const stop = (places: readonly Position[]) =>
    bar([chordBeat(places, "quarter", { accent: "heavy" }), rest("quarter"), rest("half")]);
  const ringing = { isLetRing: true } as const;
  // Eight bars: four of hook, two stops over F and G, a falling line in quarters, and an A minor
  // triad that fades out.
  return [
    ...codaHookBars(),
    stop(thirds([1, 8], [2, 10])),
    stop(thirds([1, 10], [2, 12])),
    ...withDynamics([bar([quarter([1, 12]), quarter([1, 10]), quarter([1, 8]), quarter([1, 5])])], "mf"),
    ...withDynamics(
      [bar([chordBeat(positions("1/12 2/13 3/14"), "whole", ringing, { fade: "fadeOut" })])],
      "mp",
    ),
  ];
};

/**
 * The counts are 4 + 4 + 9 + 4 + 8 + 8 + 12 + 8 = 57, and a section that changes length shifts
 * whatever comes after it.
 */
export const buildLeadBars = (): readonly BarModel[] => [
  ...wholeRestBars(4),
  ...hookBars(),
  ...withDynamics(verseBars(), "mf"),
  ...preBars(),
  ...chorusBars(),
  ...bridgeBars(),
  ...soloBars(),
  ...codaBars(),
];
