/*
 * Writes the rhythm guitar part, which plays from the first bar on. Patterns for one bar take a
 * chord name, look up its root, power chord or open voicing, and return a full bar. Sections
 * either map such a pattern over the planned chords of a range of bars or list their bars by hand.
 * The exported function strings the sections together, and their lengths alone decide where each
 * one lands.
 */
import type { BarModel, BeatModel, NoteValue, PickStroke } from "@quavrelle/model";
import {
  bar,
  chordBeat,
  eighth,
  noteBeat,
  type Position,
  positions,
  rest,
  type StringExtras,
  withCrescendo,
  withDynamics,
} from "../writing/index.ts";
import { BAR } from "./form.ts";
import { type ChordName, harmonies, harmony } from "./harmony.ts";

const MUTED: StringExtras = { isPalmMute: true };
const ACCENT: StringExtras = { accent: "normal" };
const RING: StringExtras = { isLetRing: true };
/**
 * The constant assertion keeps the literal types; otherwise the direction and speed would widen to
 * plain strings.
 */
const DOWN = { strum: { direction: "down", speed: "fast" } } as const;
const UP = { strum: { direction: "up", speed: "fast" } } as const;

const muted = (root: Position, count: number): readonly BeatModel[] =>
  Array.from({ length: count }, () => eighth(root, MUTED));

const power = (chord: ChordName, duration: "eighth" | "quarter", extras?: StringExtras): BeatModel =>
  chordBeat(harmony(chord).power, duration, extras);

/**
 * Returns copies of the beats with a stroke each, matched by position. There must be at least as
 * many strokes as beats, since a missing one would pass as undefined.
 */
const withStrokes = (beats: readonly BeatModel[], strokes: readonly PickStroke[]): readonly BeatModel[] =>
  beats.map((beat, index) => ({ ...beat, pickStroke: strokes[index]! }));

/**
 * Eight eighths over a muted A, with the chords moving to C and D minor at the end.
 */
function riffA(hasStrokes: boolean): BarModel {
  const { root } = harmony("Am");
  const beats = [
    ...muted(root, 4),
    power("Am", "eighth", ACCENT),
    ...muted(root, 1),
    power("C", "eighth"),
    power("Dm", "eighth"),
  ];
  return bar(
    hasStrokes ? withStrokes(beats, ["down", "down", "down", "down", "down", "down", "down", "up"]) : beats,
  );
}

/**
 * Seven beats, not eight: six eighths and a quarter. The strokes are therefore filled from the
 * number of beats.
 */
function riffB(hasStrokes: boolean): BarModel {
  const beats = [
    ...muted(harmony("Am").root, 4),
    power("E", "eighth", ACCENT),
    power("E", "eighth"),
    power("G", "quarter"),
  ];
  return bar(hasStrokes ? withStrokes(beats, Array(beats.length).fill("down")) : beats);
}

/**
 * The rhythm of riffA, kept on one chord so that it can follow the plan.
 */
function chugBar(chord: ChordName): BarModel {
  const { root } = harmony(chord);
  return bar([
    ...muted(root, 4),
    power(chord, "eighth", ACCENT),
    ...muted(root, 1),
    power(chord, "eighth"),
    power(chord, "eighth"),
  ]);
}

/**
 * Quarter, two eighths, quarter, two eighths: the chord falls on beats one and three.
 */
function halfChugBar(chord: ChordName): BarModel {
  const { root } = harmony(chord);
  return bar([
    power(chord, "quarter", ACCENT),
    ...muted(root, 2),
    power(chord, "quarter"),
    ...muted(root, 2),
  ]);
}

/**
 * Down strokes fall on the beat and up strokes between beats. The quarter struck up after beat two
 * rings across beat three, which has no stroke of its own. The chord diagram hangs on the first
 * beat only, so it shows once per bar.
 */
function strumBar(name: ChordName): BarModel {
  const { open, chord } = harmony(name);
  return bar([
    chordBeat(open, "quarter", undefined, { ...DOWN, chord }),
    chordBeat(open, "eighth", undefined, DOWN),
    chordBeat(open, "quarter", undefined, UP),
    chordBeat(open, "eighth", undefined, UP),
    chordBeat(open, "eighth", undefined, DOWN),
    chordBeat(open, "eighth", undefined, UP),
  ]);
}

/**
 * The short bar before the chorus passes 2; the diagram again goes on the first strum only.
 */
function quarterStrumBar(name: ChordName, count = 4): BarModel {
  const { open, chord } = harmony(name);
  return bar(
    Array.from({ length: count }, (_, index) =>
      chordBeat(open, "quarter", undefined, index === 0 ? { ...DOWN, chord } : DOWN),
    ),
  );
}

/** Up the strings and back. */
const ARPEGGIOS = {
  Dm: positions("5/0 4/0 3/2 2/3 1/1 2/3 3/2 4/0"),
  Am: positions("5/0 4/2 3/2 2/1 1/0 2/1 3/2 4/2"),
} as const satisfies Record<string, readonly Position[]>;

/**
 * The parameter hides the imported function of the same name inside this helper.
 */
const arpeggio = (positions: readonly Position[]): readonly BeatModel[] =>
  positions.map((position) => eighth(position, RING));

const arpeggioBar = (positions: readonly Position[]): BarModel => bar(arpeggio(positions));

/** Leaves the hand an eighth to get to the harmonics. */
const arpeggioBarBeforeHarmonics = (positions: readonly Position[]): BarModel =>
  bar([...arpeggio(positions.slice(0, 7)), rest("eighth")]);

/**
 * The touched fret is passed on as the key of the harmonic as well.
 */
const naturalHarmonicBeat = (position: Position, duration: NoteValue): BeatModel =>
  noteBeat(position, duration, { ...RING, harmonic: { type: "natural", artificialKey: position[1] } });

function stopTimeBar(name: ChordName): BarModel {
  const { open, chord } = harmony(name);
  return bar([
    chordBeat(open, "quarter", { accent: "heavy" }, { ...DOWN, chord }),
    rest("quarter"),
    rest("half"),
  ]);
}

/**
 * Eight bars, the two riffs in turn. Pick strokes are written out for the first pair only.
 */
const introBars = (): readonly BarModel[] => [
  ...withDynamics([riffA(true), riffB(true), riffA(false), riffB(false)], "mf"),
  ...[riffA(false), riffB(false), riffA(false), riffB(false)],
];

/**
 * The second ending, which replaces the chugging of the first with two quarters and a half note.
 */
const verseEnd = (): BarModel =>
  bar([power("E", "quarter", ACCENT), power("E", "quarter"), chordBeat(harmony("E").power, "half", RING)]);

/**
 * Four bars, the last with two strums to fit 2/4.
 */
const preBars = (): readonly BarModel[] =>
  withCrescendo(
    withDynamics(
      [quarterStrumBar("F"), quarterStrumBar("G"), quarterStrumBar("Am"), quarterStrumBar("E7", 2)],
      "mf",
    ),
    "crescendo",
  );

/**
 * Closes both the bridge and the solo. The plan has E7 there, whose power chord is the same as
 * that of E.
 */
const heldPower = (): BarModel => bar([chordBeat(harmony("E").power, "whole", RING)]);

/**
 * Three arpeggio bars, two of harmonics and three louder ones. The third arpeggio stops after
 * seven notes, and its rest gives the hand time to move.
 */
const bridgeBars = (): readonly BarModel[] => [
  ...withDynamics(
    [
      arpeggioBar(ARPEGGIOS.Dm),
      arpeggioBar(ARPEGGIOS.Am),
      arpeggioBarBeforeHarmonics(ARPEGGIOS.Dm),
      bar([
        naturalHarmonicBeat([3, 7], "quarter"),
        naturalHarmonicBeat([2, 7], "quarter"),
        naturalHarmonicBeat([1, 7], "quarter"),
        rest("quarter"),
      ]),
      bar([
        naturalHarmonicBeat([5, 12], "quarter"),
        naturalHarmonicBeat([4, 12], "quarter"),
        naturalHarmonicBeat([3, 12], "quarter"),
        naturalHarmonicBeat([5, 7], "quarter"),
      ]),
    ],
    "p",
  ),
  ...withDynamics([chugBar("G"), chugBar("Am"), heldPower()], "mf"),
];

const codaEnd = (): readonly BarModel[] => [
  stopTimeBar("F"),
  stopTimeBar("G"),
  ...withDynamics([quarterStrumBar("Am")], "mf"),
  ...withDynamics([bar([chordBeat(harmony("Am").open, "whole", RING, { ...DOWN, fade: "fadeOut" })])], "mp"),
];

/**
 * The solo range stops one bar before the dal segno, because heldPower fills that bar; including
 * it would make the part a bar too long. The total is 8 + 8 + 1 + 4 + 8 + 8 + 11 + 1 + 4 + 4 = 57.
 */
export const buildRhythmBars = (): readonly BarModel[] => [
  ...introBars(),
  ...harmonies(BAR.verse, BAR.firstEnding).map(chugBar),
  verseEnd(),
  ...preBars(),
  ...harmonies(BAR.chorus, BAR.toCoda).map(strumBar),
  ...bridgeBars(),
  ...harmonies(BAR.solo, BAR.dalSegno - 1).map(halfChugBar),
  heldPower(),
  ...harmonies(BAR.coda, BAR.coda + 3).map(strumBar),
  ...codaEnd(),
];
