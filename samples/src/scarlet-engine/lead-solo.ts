/*
 * Writes the twelve-bar guitar solo that the lead part places between its bridge and its coda.
 * Bars are spelled out note by note, with the shared techniques spread together where a note needs
 * more than one. In the seventh bar, four tapped groups fill the measure: each is three triplet
 * eighths, so one quarter, going from the tapped fret to 8 and 12. The count of twelve must hold,
 * since the coda follows directly by position.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import {
  bar,
  chordBeat,
  eighth,
  graceNote,
  half,
  type Position,
  positions,
  quarter,
  rest,
  sextuplet,
  slurred,
  triplet,
  withCrescendo,
} from "../writing/index.ts";
import {
  bendFull,
  bendHalf,
  bendRelease,
  fromBelow,
  hammer,
  prebendRelease,
  vibrato,
} from "./lead-techniques.ts";

/** The right hand taps high up, and the left goes on below. */
const tapped = (high: number): readonly BeatModel[] =>
  [eighth([1, high], { isTapping: true, ...hammer }), eighth([1, 8], hammer), eighth([1, 12])].map(triplet);

/**
 * The undefined skips the note's own extras, because the picking belongs to the beat. Two of these
 * fill a 4/4 bar, as in the crescendo to fret 19, the highest fret but one in the solo.
 */
const tremolo = (position: Position): BeatModel => half(position, undefined, { tremoloPicking: "sixteenth" });

/** Twelve bars that start where the singing stops, climb, and fall off the end of the neck. */
export const soloBars = (): readonly BarModel[] => [
  bar([
    quarter([2, 15], prebendRelease),
    quarter([2, 13], undefined, { grace: graceNote([2, 12], "slide") }),
    half([2, 10], vibrato),
  ]),
  bar([
    ...slurred(positions("3/10 3/12 2/10 2/13 1/10 1/13 1/12 1/10"), "sixteenth"),
    half([2, 13], vibrato),
  ]),
  bar([half([2, 15], bendRelease), quarter([2, 13]), quarter([3, 12], vibrato)]),
  bar([
    quarter([4, 12], { ...vibrato, harmonic: { type: "pinch", artificialKey: 12 } }),
    quarter([2, 12], undefined, { grace: graceNote([2, 10], "hammer") }),
    eighth([1, 10]),
    eighth([2, 12]),
    quarter([2, 12], bendHalf),
  ]),
  bar([
    eighth([1, 5], { slide: { out: "shift" } }),
    eighth([1, 8]),
    chordBeat(positions("1/8 2/10"), "quarter"),
    chordBeat(positions("1/10 2/12"), "quarter"),
    chordBeat(positions("1/12 2/13"), "quarter"),
  ]),
  bar([
    ...slurred(positions("3/10 3/12 3/14 2/13 2/15 2/17"), "sixteenth").map(sextuplet),
    ...slurred(positions("1/13 1/15 1/17 1/15 1/13 2/15"), "sixteenth").map(sextuplet),
    quarter([2, 17], bendHalf),
    quarter([2, 13]),
  ]),
  bar([15, 17, 15, 20].flatMap(tapped)),
  ...withCrescendo([bar([tremolo([1, 15]), tremolo([1, 19])])], "crescendo"),
  bar([
    half([1, 19], { ...bendHalf, vibrato: "slight" }),
    eighth([1, 17]),
    eighth([1, 15]),
    quarter([1, 13]),
  ]),
  bar([
    quarter([1, 7], { trill: { fret: 8, speed: "sixteenth" } }),
    quarter([1, 10], { ornament: "turn" }),
    half([1, 7], vibrato),
  ]),
  bar([eighth([1, 8], fromBelow), eighth([1, 12]), half([1, 15], { ...bendFull, ...vibrato }, { dots: 1 })]),
  bar([
    half([1, 12], undefined, {
      whammy: {
        type: "dive",
        points: [
          { offset: 0, value: 0 },
          { offset: 60, value: -8 },
        ],
      },
    }),
    rest("half"),
  ]),
];
