/*
 * Writes the bass part from the song's harmony. For most sections a range of bar numbers is turned
 * into chords, and a pattern builder makes a bar from each chord and the one after it: the root
 * and octave come from harmony, and the end of the bar comes from APPROACHES, which leads into the
 * next chord. Intro, section endings, held roots and coda stops are written out instead.
 * buildBassBars joins the pieces in written order.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import {
  bar,
  eighth,
  half,
  noteBeat,
  type Position,
  positions,
  quarter,
  rest,
  type StringExtras,
  wholeRestBars,
  withClef,
  withCrescendo,
  withDynamics,
} from "../writing/index.ts";
import { BAR } from "./form.ts";
import { type ChordName, harmonies, harmony, harmonyAt } from "./harmony.ts";

/** The two notes that lead from one chord into the next. */
const APPROACHES: Readonly<Record<string, readonly Position[]>> = {
  "Am>F": positions("4/3 4/0"),
  "Am>E": positions("4/3 4/1"),
  "Am>E7": positions("4/3 4/1"),
  "F>C": positions("3/0 4/3"),
  "F>G": positions("3/3 3/0"),
  "C>G": positions("2/2 2/0"),
  "C>E7": positions("4/3 4/1"),
  "G>Am": positions("2/0 3/2"),
  "G>C": positions("3/0 3/2"),
  "G>F": positions("3/0 4/3"),
  "E>Dm": positions("4/4 3/2"),
  "E7>Am": positions("4/2 4/4"),
};

function approach(chord: ChordName, next: ChordName): readonly [Position, Position] {
  // The order of the key matters: "F>G" and "G>F" are separate entries. A pair without an entry
  // falls back to an empty list and throws on the next line, so a new chord change in the harmony
  // stops the build until its approach is written.
  const [first, second] = APPROACHES[`${chord}>${next}`] ?? [];
  if (!first || !second) throw new Error(`The bass has no way from ${chord} to ${next}`);
  return [first, second];
}

const GHOST: StringExtras = { isGhost: true };
const ACCENT: StringExtras = { accent: "normal" };

function walkBar(chord: ChordName, next: ChordName): BarModel {
  const { bassRoot: root } = harmony(chord);
  const [first, second] = approach(chord, next);
  return bar([
    eighth(root),
    eighth(root, GHOST),
    eighth(root),
    eighth(root),
    eighth(root),
    eighth(root, GHOST),
    eighth(first),
    eighth(second),
  ]);
}

function octaveBar(chord: ChordName, next: ChordName): BarModel {
  const { bassRoot: root, bassOctave: octave } = harmony(chord);
  // Only the second approach note fits here, as the eighth of eight: from Am to F that is 4/0. The
  // pair still needs a full entry in APPROACHES.
  const notes = [root, root, octave, root, root, octave, root, approach(chord, next)[1]];
  return bar(notes.map((position) => eighth(position)));
}

function slapBar(chord: ChordName, next: ChordName): BarModel {
  const { bassRoot: root, bassOctave: octave } = harmony(chord);
  // Slap and pop belong to the beat and go in the third argument; a ghost mark belongs to the note
  // and goes in the second.
  const slapped = (position: Position, extras?: StringExtras) => eighth(position, extras, { slap: true });
  const popped = () => eighth(octave, undefined, { pop: true });
  return bar([
    slapped(root),
    slapped(root, GHOST),
    popped(),
    rest("eighth"),
    slapped(root),
    slapped(root, GHOST),
    popped(),
    slapped(approach(chord, next)[1]),
  ]);
}

const longRootBar = (chord: ChordName, note: Position): BarModel =>
  bar([half(harmony(chord).bassRoot, { isLetRing: true }, { dots: 1 }), quarter(note)]);

/** Waits on the low E, and leaves it for the next section. */
function eToNextSectionBar(target: Position, isSliding = false): BarModel {
  const { bassRoot: low } = harmony("E");
  return bar([
    ...repeated(4, () => eighth(low)),
    quarter(low),
    quarter(target, isSliding ? { slide: { out: "outUp" } } : undefined),
  ]);
}

const walkSection = (from: number, to: number) => eachWithNext(from, to, walkBar);
const octaveSection = (from: number, to: number) => eachWithNext(from, to, octaveBar);

/**
 * The chord after the last bar is looked up too, one bar past the range, so the harmony must cover
 * that bar and APPROACHES must know the change. Next means the next written bar, whichever way
 * repeats or jumps lead.
 */
const eachWithNext = (
  from: number,
  to: number,
  build: (chord: ChordName, next: ChordName) => BarModel,
): readonly BarModel[] =>
  harmonies(from, to).map((chord, index) => build(chord, harmonyAt(from + index + 1)));

/**
 * Calls beat once for each place instead of repeating one result.
 */
const repeated = (count: number, beat: () => BeatModel): readonly BeatModel[] =>
  Array.from({ length: count }, beat);

/** The guitars' riff, which the bass joins in its second half. */
function introBars(): readonly BarModel[] {
  const openA = () => eighth([3, 0]);
  const onA = () => repeated(4, openA);
  // The accent on the fifth eighth marks the middle of the bar, where the line leaves the repeated
  // root soon after.
  const rising = () => bar([...onA(), eighth([3, 0], ACCENT), openA(), eighth([3, 3]), eighth([3, 5])]);
  return [
    rising(),
    bar([...onA(), eighth([4, 0], ACCENT), eighth([4, 0]), quarter([4, 3])]),
    rising(),
    bar([...onA(), eighth([3, 7]), eighth([3, 7], { slide: { out: "shift" } }), quarter([3, 10])]),
  ];
}

const preBars = (): readonly BarModel[] => [
  bar(repeated(4, () => quarter(harmony("F").bassRoot))),
  bar(repeated(4, () => quarter(harmony("G").bassRoot))),
  bar(repeated(8, () => eighth(harmony("Am").bassRoot))),
  bar(repeated(4, () => eighth(harmony("E7").bassRoot))),
];

function codaEnd(): readonly BarModel[] {
  const stop = (chord: ChordName) =>
    bar([quarter(harmony(chord).bassRoot, { accent: "heavy" }), rest("quarter"), rest("half")]);
  const rising: readonly Position[] = positions("3/0 3/3 2/0 2/2");
  return [
    stop("F"),
    stop("G"),
    ...withDynamics([bar(rising.map((position) => quarter(position)))], "mf"),
    ...withDynamics(
      [bar([noteBeat(harmony("Am").bassRoot, "whole", { isLetRing: true }, { fade: "fadeOut" })])],
      "mp",
    ),
  ];
}

/**
 * Bars get their place from their order in this list alone. The BAR numbers only select chords, so
 * the pieces with a fixed length, such as the four rests and the four held roots before BAR.bridge
 * + 4, must agree with the form.
 */
export const buildBassBars = (): readonly BarModel[] =>
  withClef(
    [
      ...wholeRestBars(4),
      ...introBars(),
      ...walkSection(BAR.verse, BAR.firstEnding - 1),
      eToNextSectionBar([4, 3]),
      eToNextSectionBar([4, 0], true),
      ...withCrescendo(withDynamics(preBars(), "mf"), "crescendo"),
      ...octaveSection(BAR.chorus, BAR.toCoda),
      ...withDynamics(
        [
          longRootBar("Dm", [3, 3]),
          longRootBar("Am", [3, 3]),
          longRootBar("Dm", [4, 1]),
          longRootBar("E7", [2, 2]),
        ],
        "mp",
      ),
      ...withDynamics(eachWithNext(BAR.bridge + 4, BAR.solo - 1, slapBar), "mf"),
      ...walkSection(BAR.solo, BAR.dalSegno - 1),
      eToNextSectionBar([4, 0], true),
      ...octaveSection(BAR.coda, BAR.coda + 3),
      ...codaEnd(),
    ],
    "f4",
  );
