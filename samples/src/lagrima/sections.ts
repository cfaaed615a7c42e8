/*
 * Writes a guitar piece of sixteen 3/4 bars as two sections of eight. Notes are [string, fret]
 * pairs that become beats, the beats become bars of two voices, and withDynamics gives each group
 * of bars one level for the upper voice and a softer one for the lower. In each bar both voices
 * add up to three quarters. Both sections end on closingBar, and the third passed to it decides
 * the mode: [3, 1] is G sharp for major, [3, 0] is G for minor. closingBar is a const declared
 * below the builders, so they can run only once this module has finished loading.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import {
  chordBeat,
  eighth,
  fingered,
  half,
  type Position,
  positions,
  quarter,
  rest,
  type StringExtras,
  twoVoiceBar,
  withDynamics,
} from "../writing/index.ts";

/**
 * String 2, fret 0: the B below middle C (MIDI 59) in the tuning that song.ts sets. It belongs to
 * both the tonic and the dominant chord, so it can sound on every second eighth under either bar.
 */
const OPEN_B: Position = [2, 0];

/** Eighths that alternate between the given notes and the open second string. */
const overOpenB = (...notes: readonly [Position, (StringExtras | undefined)?][]): readonly BeatModel[] =>
  notes.flatMap(([position, extras]) => [
    eighth(position, extras),
    eighth(OPEN_B, extras && fingered(undefined, "i")),
  ]);

/** Marks fingers, or none: once they are learnt, marks are in the way. */
const fingers = (
  isFingered: boolean,
): ((...marks: Parameters<typeof fingered>) => StringExtras | undefined) =>
  isFingered ? fingered : () => undefined;

/**
 * Each argument is one chord and becomes one eighth: "2/1 3/2" sounds string 2 at fret 1 together
 * with string 3 at fret 2.
 */
const eighthChords = (...chords: readonly string[]): readonly BeatModel[] =>
  chords.map((chord) => chordBeat(positions(chord), "eighth"));

/** The theme: melody and bass climb together, a tenth apart. */
function tenthsBar(isFingered: boolean): BarModel {
  // When isFingered is false, by returns undefined for each note. overOpenB tests those extras, so
  // the "i" on the open string disappears along with the other marks.
  const by = fingers(isFingered);
  // Three quarters stand over three pairs of eighths, so each bass note starts together with a
  // melody note. The first pair is [1, 4] over [5, 7], G sharp over E, 16 semitones; the next two,
  // A over F sharp and B over G sharp, are 15 each.
  return twoVoiceBar(
    [quarter([1, 4], by(1, "a")), quarter([1, 5], by(2, "a")), quarter([1, 7], by(4, "a"))],
    overOpenB([[5, 7], by(4, "p")], [[4, 4], by(1, "p")], [[4, 6], by(3, "p")]),
  );
}

/** Its answer on the dominant. */
function dominantBar(isFingered: boolean): BarModel {
  const by = fingers(isFingered);
  // The dotted half holds F sharp for the whole bar while D sharp, A and B alternate with the open
  // B below it. Together they spell B7, which leads back to E.
  return twoVoiceBar(
    [half([1, 2], by(2, "a"), { dots: 1 })],
    overOpenB([[4, 1], by(1, "p")], [[3, 2], by(3, "p")], [[5, 2], by(4, "p")]),
  );
}

/** The melody sings: what moves under it is played a step softer. */
export const buildSectionA = (): readonly BarModel[] => [
  ...withDynamics([tenthsBar(true), dominantBar(true), tenthsBar(false), dominantBar(false)], "mp", "p"),
  ...withDynamics(
    [
      twoVoiceBar(
        [
          quarter([1, 12], fingered(4), { barre: { fret: 9, shape: "half" } }),
          quarter([1, 11]),
          quarter([1, 9]),
        ],
        [
          eighth([4, 11], fingered(3, "p")),
          eighth([3, 9], fingered(1, "i")),
          eighth([4, 9], fingered(1, "p")),
          eighth([3, 9], fingered(1, "i")),
          eighth([4, 7], fingered(1, "p")),
          eighth([2, 7], fingered(1, "i")),
        ],
      ),
      twoVoiceBar(
        [eighth([1, 7]), eighth([2, 9]), rest("eighth"), eighth([2, 5]), eighth([2, 7]), eighth([1, 5])],
        [quarter([4, 9]), half([3, 6])],
      ),
    ],
    "mf",
    "mp",
  ),
  ...withDynamics(
    [
      twoVoiceBar(
        [
          eighth([1, 4]),
          eighth([1, 0]),
          eighth([2, 2], fingered(1), { barre: { fret: 2 } }),
          eighth([1, 2]),
          eighth([1, 2], { tiedToPrevious: true }),
          chordBeat(positions("2/4 3/2"), "eighth"),
        ],
        [quarter([2, 0]), quarter([3, 3]), quarter([5, 2])],
      ),
    ],
    "p",
    "pp",
  ),
  ...withDynamics([closingBar([3, 1])], "pp", "ppp"),
];

/**
 * Four pairs of bars, with the upper voice at p, mp, mf and p and the lower one a step below it.
 * The bars say nothing of their key: the change to minor is set on master bar 9 in song.ts, so it
 * meets the first bar here only while section A stays eight bars long.
 */
export const buildSectionB = (): readonly BarModel[] => [
  ...withDynamics(
    [
      twoVoiceBar(
        [
          eighth([1, 3], fingered(2, undefined, { slide: { out: "shift" } })),
          eighth([1, 8]),
          eighth([1, 7]),
          eighth([1, 0]),
          eighth([1, 2], fingered(1, undefined, { slide: { out: "shift" } }), {
            barre: { fret: 2 },
          }),
          eighth([1, 3]),
        ],
        [chordBeat(positions("2/0 6/0"), "half"), chordBeat(positions("2/4 3/2 5/2"), "quarter")],
      ),
      twoVoiceBar(
        [half([1, 0], undefined, { dots: 1 })],
        [eighth([6, 0]), ...eighthChords("2/1 3/2", "2/0 3/0", "3/2 4/4", "3/0 4/2", "3/2 4/4")],
      ),
    ],
    "p",
    "pp",
  ),
  ...withDynamics(
    [
      twoVoiceBar(
        [
          rest("eighth"),
          eighth([1, 12], fingered(4, "a")),
          rest("eighth"),
          eighth([1, 8], fingered(2, "a")),
          rest("eighth"),
          eighth([2, 10], fingered(4, "a")),
        ],
        [
          chordBeat(positions("2/0 3/0 6/0"), "quarter"),
          quarter([4, 7], fingered(1, "p")),
          quarter([5, 9], fingered(3, "p")),
        ],
      ),
      twoVoiceBar(
        [chordBeat(positions("2/7 3/8"), "half"), rest("eighth"), eighth([1, 2])],
        [
          eighth([6, 7]),
          eighth([4, 9]),
          eighth([4, 10], fingered(4, undefined, { hammerPullToNext: true })),
          eighth([4, 9]),
          quarter([2, 0]),
        ],
      ),
    ],
    "mp",
    "p",
  ),
  ...withDynamics(
    [
      twoVoiceBar(
        [quarter([1, 3]), quarter([1, 5]), quarter([1, 7])],
        overOpenB([[4, 2]], [[4, 4]], [[4, 5]]),
      ),
      twoVoiceBar(
        [
          eighth([1, 10], fingered(4, "a", { hammerPullToNext: true })),
          eighth([1, 8], fingered(2)),
          eighth([1, 7], fingered(1, "a")),
          eighth([2, 10], fingered(4, "i")),
          eighth([2, 8], fingered(2, "a")),
          eighth([2, 7], fingered(1, "i")),
        ],
        [half([5, 0], undefined, { dots: 1 })],
      ),
    ],
    "mf",
    "mp",
  ),
  ...withDynamics(
    [
      twoVoiceBar(
        [quarter([1, 0]), quarter([1, 2]), quarter([2, 0])],
        [
          eighth([6, 3]),
          chordBeat(positions("2/0 3/0"), "eighth"),
          eighth([5, 0]),
          chordBeat(positions("2/1 3/2"), "eighth"),
          eighth([5, 2]),
          chordBeat(positions("3/2 4/1"), "eighth"),
        ],
      ),
      closingBar([3, 0]),
    ],
    "p",
    "pp",
  ),
];

/** E at three heights, with the third that makes it major or minor. */
const closingBar = (third: Position): BarModel =>
  twoVoiceBar(
    [chordBeat([[1, 0], third], "half"), rest("quarter")],
    [quarter([4, 2]), quarter([6, 0]), rest("quarter")],
  );
