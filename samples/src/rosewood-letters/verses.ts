/*
 * Writes the theme three times, in eight bars each, all marked mf. Bars are lists of beats that
 * add up to four quarters: in the first, a chord of a quarter is followed by call, which brings
 * four eighths and a quarter. The first and third statements share call and differ in how the
 * chord is struck, at once through held or spread through roll; the second writes its own melody.
 * A runUp counts as one eighth in these sums, and a legatoRun here as one quarter. Where a beat
 * needs a grace note or a chord name, it is copied with the addition.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import {
  bar,
  eighth,
  graceNote,
  half,
  positions,
  quarter,
  sextuplet,
  withDynamics,
} from "../writing/index.ts";
import {
  chuck,
  dead,
  fromAbove,
  fromBelow,
  halfToneBend,
  hammer,
  hammered,
  hit,
  legatoRun,
  quarterToneBend,
  risingVibrato,
  roll,
  runUp,
  vibrato,
} from "./playing.ts";
import { type ChordShape, chordName, chordOf, SHAPES } from "./shapes.ts";

/** The chord that a bar opens on, with its diagram. */
const held = (shape: ChordShape): BeatModel => hit("quarter", shape.plucks, { chord: chordOf(shape) });

/** The beats with a chord's name above the first. */
const named = (name: string, [first, ...others]: readonly BeatModel[]): readonly BeatModel[] => [
  { ...first!, chord: chordName(name) },
  ...others,
];

/** How the theme goes on from its first chord, each time it begins. */
const call = (): readonly BeatModel[] => [
  eighth([2, 9]),
  eighth([1, 7]),
  chuck("eighth", [5, 4], 7),
  eighth([1, 9]),
  quarter([1, 7], vibrato),
];

/** The theme. Its first note is the highest of the chord below it. */
export const buildA = (): readonly BarModel[] =>
  withDynamics(
    [
      bar([held(SHAPES.emaj9At7), ...call()]),
      bar([held(SHAPES.csm9At9), eighth([1, 12]), eighth([1, 11]), half([2, 9], fromAbove)]),
      bar([
        held(SHAPES.amaj9At5),
        eighth([1, 9]),
        eighth([1, 7]),
        chuck("eighth", [6, 5], 5),
        eighth([2, 9]),
        quarter([2, 7], fromAbove),
      ]),
      bar([
        held(SHAPES.b11At7),
        chuck("eighth", [6, 5], 7),
        ...runUp([2, 7], [2, 9], [1, 7]),
        half([1, 9], quarterToneBend),
      ]),
      bar([
        hit("quarter", SHAPES.emaj9At7.plucks, { chord: chordName("Emaj9") }),
        eighth([2, 9]),
        eighth([1, 7]),
        chuck("eighth", [5, 4], 7),
        eighth([1, 11], fromBelow),
        quarter([1, 9], vibrato),
      ]),
      bar([
        { ...held(SHAPES.gsm7At11), grace: graceNote([1, 9], "slide") },
        chuck("eighth", [5, 4], 11),
        ...runUp([2, 12], [1, 11], [1, 12]),
        half([1, 14], vibrato),
      ]),
      bar([
        hit("eighth", [...SHAPES.fsm11At7.plucks.slice(0, -1), [[1, 7], hammer]], {
          chord: chordOf(SHAPES.fsm11At7),
        }),
        eighth([1, 9]),
        quarter([2, 10], vibrato),
        chuck("eighth", [5, 4], 7),
        eighth([2, 9]),
        quarter([2, 7], fromAbove),
      ]),
      bar([...risingRun(), half([1, 11], vibrato, { dots: 1 })]),
    ],
    "mf",
  );

/** From the bass note of B11 up to its seventh, in the time of a quarter. */
function risingRun(): readonly BeatModel[] {
  // Eight thirty-seconds make one quarter, and the dotted half that follows in buildA fills the
  // rest of the bar, so a place added or removed here breaks that sum. The order written is the
  // order played. It climbs from B at 4/9 to C sharp at 1/9, and the string changes at 3/6, 2/7
  // and 1/7, which are the notes plucked after the first.
  const places = positions("4/9 3/6 3/8 3/9 2/7 2/9 1/7 1/9");
  // The third argument is undefined so that legatoRun keeps its default wrap, which returns beats
  // as they are; plain thirty-seconds need no tuplet, unlike the sixteenths in buildAPrime, which
  // pass sextuplet. The last argument is a list with one tone, string 6 at fret 7. It joins the
  // first beat only, where it sounds together with 4/9 and is sorted into string order.
  const run = legatoRun(places, "thirtySecond", undefined, [[6, 7]]);
  // legatoRun sees only its own places, so the slur from its last note to the beat after the run
  // is added here. The last beat, 1/9, is marked to lead on, and buildA continues with 1/11 on the
  // same string, as a hammer-on needs. with returns a new array and leaves run as it was; it would
  // throw on an empty run, but there are eight beats here. named then puts the chord name above
  // the first beat.
  return named("B11", run.with(-1, hammered(run.at(-1)!)));
}

/** The theme loosened: its notes come earlier, and the chords are other ones. */
export const buildAPrime = (): readonly BarModel[] =>
  withDynamics(
    [
      bar([
        held(SHAPES.emaj9At7),
        chuck("eighth", [5, 4], 7),
        eighth([2, 9]),
        quarter([1, 7], vibrato),
        eighth([1, 9], fromBelow),
        eighth([1, 7]),
      ]),
      bar([
        { ...held(SHAPES.csm9At9), grace: graceNote([1, 9], "hammer") },
        chuck("eighth", [6, 5], 9),
        ...runUp([2, 9], [2, 12], [1, 11]),
        quarter([1, 12], vibrato),
        eighth([1, 11]),
        eighth([2, 12]),
      ]),
      bar([
        hit("quarter", positions("5/0 3/9 2/9 1/9"), { chord: chordName("Amaj9") }),
        eighth([2, 12]),
        eighth([2, 10]),
        chuck("eighth", [5, 4], 9),
        eighth([2, 9]),
        quarter([1, 12], risingVibrato),
      ]),
      bar([
        hit("half", [...positions("6/7 4/7 3/9"), [[2, 9], halfToneBend]], { chord: chordName("B11") }),
        chuck("eighth", [6, 5], 7),
        ...runUp([2, 7], [2, 9], [1, 7]),
        quarter([1, 9], vibrato),
      ]),
      bar([
        hit("quarter", positions("6/4 4/4 3/4 1/7"), { chord: chordName("G#m7") }),
        eighth([1, 4]),
        eighth([1, 7]),
        chuck("eighth", [6, 5], 4),
        eighth([2, 7]),
        quarter([2, 4], fromAbove),
      ]),
      bar([
        held(SHAPES.csm9At9),
        chuck("eighth", [6, 5], 9),
        eighth([1, 12]),
        quarter([1, 14], risingVibrato),
        eighth([1, 12]),
        eighth([1, 9]),
      ]),
      bar([
        held(SHAPES.fsm11At7),
        eighth([1, 9], hammer),
        eighth([1, 11]),
        chuck("eighth", [5, 4], 7),
        eighth([1, 9]),
        quarter([2, 10], quarterToneBend),
      ]),
      bar([
        ...named("B11", legatoRun(positions("3/6 3/8 3/9 2/7 2/9 2/10"), "sixteenth", sextuplet, [[6, 7]])),
        quarter([1, 7]),
        half([1, 9], risingVibrato),
      ]),
    ],
    "mf",
  );

/** The theme once more over rolled chords, and home by way of the minor subdominant. */
export const buildADoublePrime = (): readonly BarModel[] =>
  withDynamics(
    [
      bar([roll(SHAPES.emaj9At7, "quarter"), ...call()]),
      bar([
        roll(SHAPES.csm9At9, "quarter"),
        eighth([1, 12]),
        eighth([1, 11]),
        ...runUp([2, 9], [2, 12], [1, 11]),
        eighth([1, 12]),
        quarter([1, 14], risingVibrato),
      ]),
      bar([
        roll(SHAPES.amaj9At5, "quarter"),
        eighth([1, 9]),
        eighth([1, 7]),
        chuck("eighth", [6, 5], 5),
        eighth([2, 9]),
        quarter([2, 7], quarterToneBend),
      ]),
      bar([
        roll(SHAPES.b11At7, "quarter"),
        eighth([2, 7], fromBelow),
        eighth([1, 5]),
        quarter([1, 9], vibrato),
        eighth([1, 7]),
        eighth([2, 7]),
      ]),
      bar([
        roll(SHAPES.emaj9At7, "quarter"),
        eighth([2, 9]),
        eighth([1, 7]),
        chuck("eighth", [5, 4], 7),
        eighth([1, 9]),
        quarter([1, 11], risingVibrato),
      ]),
      bar([
        roll(SHAPES.gsm7At11, "quarter"),
        eighth([1, 14]),
        eighth([1, 12]),
        quarter([1, 11], fromAbove),
        held(SHAPES.cs9At9),
      ]),
      bar([roll(SHAPES.fsm11At7, "half"), roll(SHAPES.am6Open, "half")]),
      bar([
        roll(SHAPES.b11At7, "quarter"),
        ...legatoRun(positions("3/6 3/8 3/9 2/7 2/9 1/7"), "sixteenth", sextuplet),
        hit("half", [...dead([4, 3], 9), [[1, 11], vibrato]]),
      ]),
    ],
    "mf",
  );
