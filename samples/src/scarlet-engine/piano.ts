/*
 * Builds the piano part as two parallel lists of bars, one for each hand. Chords come from the
 * harmony plan by bar index, and small patterns turn a chord into one bar for one hand. Section
 * functions pair the patterns up, and the exported function joins the sections hand by hand.
 */
import type { BarModel, BeatModel, Dynamics } from "@quavrelle/model";
import {
  bar,
  keysBeat,
  rest,
  sustained,
  wholeRestBars,
  withClef,
  withCrescendo,
  withDynamics,
} from "../writing/index.ts";
import { BAR } from "./form.ts";
import { type ChordName, harmonies, harmony } from "./harmony.ts";

/** The same bars for the right hand and for the left. */
interface Staves {
  /**
   * Both lists must have the same length in every section: they are joined separately, so a
   * missing bar in one hand would shift it against the other from there on.
   */
  readonly upper: readonly BarModel[];
  readonly lower: readonly BarModel[];
}

const times = (count: number, beat: () => BeatModel): readonly BeatModel[] =>
  Array.from({ length: count }, beat);

const padUpper = (chord: ChordName): BarModel => sustained(bar([keysBeat(harmony(chord).keys, "whole")]));
const padLower = (chord: ChordName): BarModel => bar([keysBeat(harmony(chord).keysBass, "whole")]);

/**
 * The count is in quarters, 4 for a full bar and 2 for the short one.
 */
const quarterUpper = (chord: ChordName, count = 4): BarModel =>
  bar(times(count, () => keysBeat(harmony(chord).keys, "quarter")));

/**
 * The count is in quarters here too, so 2 gives four eighths.
 */
const eighthLower = (chord: ChordName, count = 4): BarModel =>
  bar(times(2 * count, () => keysBeat(harmony(chord).keysBass, "eighth")));

const pulseUpper = (chord: ChordName): BarModel =>
  sustained(bar(times(8, () => keysBeat(harmony(chord).keys, "eighth", { isStaccato: true }))));

function rootFifthLower(chord: ChordName): BarModel {
  const { keysBass, keysFifth } = harmony(chord);
  return bar([keysBass, [keysFifth], keysBass, [keysFifth]].map((keys) => keysBeat(keys, "quarter")));
}

/**
 * Sixteen steps through a voicing of four notes, three times up and twice down, ending on top. A
 * voicing with fewer notes would leave index 3 without a key.
 */
const ARPEGGIO = [0, 1, 2, 3, 2, 1, 0, 1, 2, 3, 2, 1, 0, 1, 2, 3];

const arpeggioUpper = (voicing: readonly number[]): BarModel =>
  sustained(bar(ARPEGGIO.map((index) => keysBeat([voicing[index]!], "sixteenth"))));

const halfUpper = (chord: ChordName): BarModel =>
  sustained(bar(times(2, () => keysBeat(harmony(chord).keys, "half"))));

const stopTime = (beat: BeatModel): BarModel => bar([beat, rest("quarter"), rest("half")]);

/**
 * Both ends are included: 8 to 16 gives the nine bars of the verse.
 */
const padSection = (from: number, to: number): Staves => ({
  upper: harmonies(from, to).map(padUpper),
  lower: harmonies(from, to).map(padLower),
});

const pulseSection = (from: number, to: number): Staves => ({
  upper: harmonies(from, to).map(pulseUpper),
  lower: harmonies(from, to).map(rootFifthLower),
});

const at = (dynamics: Dynamics, { upper, lower }: Staves): Staves => ({
  upper: withDynamics(upper, dynamics),
  lower: withDynamics(lower, dynamics),
});

function pre(): Staves {
  const chords = harmonies(BAR.pre, BAR.short);
  // The fourth chord has index 3, and 17 + 3 is the short bar, so it gets 2 quarters; the others
  // get 4.
  const quartersOf = (index: number) => (BAR.pre + index === BAR.short ? 2 : 4);
  return at("mf", {
    upper: withCrescendo(
      chords.map((chord, index) => quarterUpper(chord, quartersOf(index))),
      "crescendo",
    ),
    lower: chords.map((chord, index) => eighthLower(chord, quartersOf(index))),
  });
}

/**
 * One voicing for each of the first four bridge bars, following the plan's Dm, Am, Dm, E7. The
 * last leaves the root to the left hand.
 */
const BRIDGE_VOICINGS = [
  [62, 65, 69, 74],
  [60, 64, 69, 72],
  [62, 65, 69, 74],
  [59, 62, 68, 71],
];

function bridge(): readonly Staves[] {
  // The first bar after the arpeggios, 29 + 4 = 33. Adding a voicing moves the split, and the
  // bridge stays eight bars long.
  const half = BAR.bridge + BRIDGE_VOICINGS.length;
  return [
    at("p", {
      upper: BRIDGE_VOICINGS.map(arpeggioUpper),
      lower: harmonies(BAR.bridge, half - 1).map(padLower),
    }),
    at("mf", {
      upper: harmonies(half, BAR.solo - 1).map(halfUpper),
      lower: harmonies(half, BAR.solo - 1).map(padLower),
    }),
  ];
}

/**
 * The last four bars: stops on F and G, quarters over a walking left hand, and a held chord.
 */
function codaEnd(): readonly Staves[] {
  const { keysBass } = harmony("Am");
  const stop = (keys: readonly number[]) => stopTime(keysBeat(keys, "quarter", { accent: "heavy" }));
  const stops: readonly ChordName[] = ["F", "G"];
  return [
    {
      upper: stops.map((chord) => stop(harmony(chord).keys)),
      lower: stops.map((chord) => stop(harmony(chord).keysBass)),
    },
    at("mf", {
      upper: [quarterUpper("Am")],
      lower: [bar([45, 48, 50, 52].map((key) => keysBeat([key], "quarter")))],
    }),
    at("mp", {
      upper: [sustained(bar([keysBeat([57, 60, 64, 69], "whole")]))],
      lower: [bar([keysBeat(keysBass, "whole")])],
    }),
  ];
}

/**
 * Sections must follow one another without gap or overlap, as the bar indexes only choose chords
 * and don't place the bars. The bass clef is set once the whole left hand has been joined.
 */
export function buildPianoBars(): Staves {
  const sections: readonly Staves[] = [
    { upper: wholeRestBars(4), lower: wholeRestBars(4) },
    at("mp", padSection(BAR.intro + 4, BAR.verse - 1)),
    at("mp", padSection(BAR.verse, BAR.secondEnding)),
    pre(),
    pulseSection(BAR.chorus, BAR.toCoda),
    ...bridge(),
    at("mp", padSection(BAR.solo, BAR.dalSegno)),
    pulseSection(BAR.coda, BAR.coda + 3),
    ...codaEnd(),
  ];
  return {
    upper: sections.flatMap(({ upper }) => upper),
    lower: withClef(
      sections.flatMap(({ lower }) => lower),
      "f4",
    ),
  };
}
