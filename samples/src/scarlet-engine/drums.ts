/*
 * Builds the drum part as a list of bars, one per bar of the form. Small helpers turn rows of drum
 * hits into eighths or sixteenths, the beat and fill functions make whole bars of them, and the
 * section functions line those bars up. The exported function joins the sections in song order.
 * Nothing checks the length here: the sections must add up to the 57 bars of the form, or all that
 * follows a wrong one drifts against the other instruments.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import {
  bar,
  type DrumItem,
  drumBeat,
  flam as flamOf,
  ghost,
  rest,
  triplet,
  wholeRestBars,
  withCrescendo,
  withDynamics,
} from "../writing/index.ts";

/** General MIDI drum numbers. */
const KICK = 36;
const SIDE_STICK = 37;
const SNARE = 38;
const CLOSED_HAT = 42;
const PEDAL_HAT = 44;
const OPEN_HAT = 46;
const CRASH = 49;
const RIDE = 51;
const CHINA = 52;
const RIDE_BELL = 53;
const SPLASH = 55;
const SECOND_CRASH = 57;
/** From high to low. */
const TOMS = { first: 50, second: 48, third: 47, fourth: 45, floor: 43 } as const;

const accented = (gm: number): DrumItem => ({ gm, effects: { accent: "normal" } });

/** A row of eighths, each with the drums hit together. */
const eighths = (...hits: readonly (readonly DrumItem[])[]): readonly BeatModel[] =>
  hits.map((items) => drumBeat(items, "eighth"));

interface RockBeat {
  readonly crash?: boolean;
  readonly ghostSnare?: boolean;
  readonly openLast?: boolean;
}

/**
 * Eight eighths with the snare on the third and seventh. A crash takes the place of the first hat
 * instead of sounding with it, and openLast swaps only the eighth hit.
 */
const rockBeat = (hat: number, { crash, ghostSnare, openLast }: RockBeat = {}): BarModel =>
  bar(
    eighths(
      [KICK, crash ? accented(CRASH) : hat],
      [hat],
      [SNARE, hat],
      ghostSnare ? [hat, ghost(SNARE)] : [hat],
      [KICK, hat],
      [KICK, hat],
      [SNARE, hat],
      [openLast ? OPEN_HAT : hat],
    ),
  );

/** Down the toms, over the second half of a bar. */
const tomRun = (): readonly BeatModel[] =>
  [SNARE, SNARE, SNARE, SNARE, TOMS.first, TOMS.second, TOMS.third, TOMS.floor].map((drum) =>
    drumBeat([drum], "sixteenth"),
  );

/**
 * Four eighths and eight sixteenths of tomRun make 2 + 2 quarters, so the bar is full only in 4/4.
 */
const fillBar = (hat: number): BarModel =>
  bar([...eighths([KICK, hat], [hat], [SNARE, hat], [hat]), ...tomRun()]);

interface RideBeat {
  readonly crash?: boolean;
  readonly splash?: boolean;
  readonly flam?: boolean;
}

/**
 * The first eighth carries one cymbal besides the kick: crash wins over splash, and with neither
 * it is the ride bell.
 */
function rideBeat({ crash, splash, flam }: RideBeat = {}): BarModel {
  const first = crash ? accented(CRASH) : splash ? accented(SPLASH) : RIDE_BELL;
  const [one, two, backbeat, ...others] = eighths(
    [KICK, first],
    [RIDE],
    [SNARE, RIDE, PEDAL_HAT],
    [RIDE],
    [KICK, RIDE_BELL],
    [KICK, RIDE],
    [SNARE, RIDE, PEDAL_HAT],
    [RIDE],
  );
  // The flam goes on a copy of the third beat, so only the first of the two backbeats gets the
  // grace note.
  return bar([one!, two!, flam ? { ...backbeat!, grace: flamOf(SNARE) } : backbeat!, ...others]);
}

/**
 * The backbeat comes once, on the fifth eighth, which is beat three; rockBeat has it on two and
 * four.
 */
const halfTimeBeat = (backbeat: number, openLast = false): BarModel =>
  bar(
    eighths(
      [KICK, CLOSED_HAT],
      [CLOSED_HAT],
      [CLOSED_HAT],
      [KICK, CLOSED_HAT],
      [backbeat, CLOSED_HAT],
      [CLOSED_HAT],
      [KICK, CLOSED_HAT],
      [openLast ? OPEN_HAT : CLOSED_HAT],
    ),
  );

const { floor } = TOMS;

const tomBuildBar = (): BarModel =>
  bar(eighths([KICK, floor], [floor], [floor], [floor], [KICK, floor], [floor], [SNARE], [floor]));

/**
 * Four drums times three triplet eighths give twelve notes, each group of three lasting a quarter.
 */
const tripletFillBar = (): BarModel =>
  bar(
    [SNARE, TOMS.first, TOMS.fourth, floor].flatMap((drum) =>
      Array.from({ length: 3 }, () => triplet(drumBeat([drum], "eighth"))),
    ),
  );

/**
 * Nine bars: seven of beat, the fill that falls on the first ending, and the snare build on the
 * second. The build is a quarter and six eighths, 1 + 3 quarters.
 */
const verseBars = (): readonly BarModel[] => [
  ...[false, false, false, true, false, false, true].map((openLast) =>
    rockBeat(CLOSED_HAT, { ghostSnare: true, openLast }),
  ),
  fillBar(CLOSED_HAT),
  ...withCrescendo(
    [
      bar([
        drumBeat([KICK, CRASH], "quarter"),
        ...eighths([SNARE], [SNARE], [SNARE], [SNARE], [SNARE], [SNARE]),
      ]),
    ],
    "crescendo",
  ),
];

/**
 * The last bar has only four eighths because the form sets 2/4 there.
 */
const preBars = (): readonly BarModel[] =>
  withCrescendo(
    [tomBuildBar(), tomBuildBar(), tomBuildBar(), bar(eighths([KICK, floor], [floor], [SNARE], [SNARE]))],
    "crescendo",
  );

const chorusBars = (): readonly BarModel[] => [
  rideBeat({ crash: true, flam: true }),
  rideBeat(),
  rideBeat(),
  rideBeat({ splash: true }),
  rideBeat({ crash: true }),
  rideBeat(),
  rideBeat(),
  fillBar(RIDE),
];

/**
 * Four quiet side-stick bars, the hat opening at the end of the fourth, then three on the snare
 * and the triplet fill: eight in all.
 */
const bridgeBars = (): readonly BarModel[] => [
  ...withDynamics(
    [false, false, false, true].map((openLast) => halfTimeBeat(SIDE_STICK, openLast)),
    "mp",
  ),
  ...Array.from({ length: 3 }, () => halfTimeBeat(SNARE, true)),
  tripletFillBar(),
];

/** Three times four bars, each started by a crash; the second and the third end in a fill. */
const soloBars = (): readonly BarModel[] =>
  [false, true, true].flatMap((hasFill) => {
    const beat = (crash = false) => rockBeat(CLOSED_HAT, { crash, openLast: true });
    return [beat(true), beat(), beat(), hasFill ? fillBar(CLOSED_HAT) : beat()];
  });

/**
 * Four bars of groove, two stops whose gaps lead on with snares or toms, a bar of quarters under
 * the ritardando, and a final whole note.
 */
const codaBars = (): readonly BarModel[] => [
  rideBeat({ crash: true, flam: true }),
  rideBeat(),
  rideBeat(),
  fillBar(RIDE),
  bar([drumBeat([KICK, CRASH], "quarter"), rest("quarter"), rest("quarter"), ...eighths([SNARE], [SNARE])]),
  bar([drumBeat([KICK, SECOND_CRASH], "quarter"), rest("quarter"), ...tomRun()]),
  bar([[KICK, CRASH], [SNARE], [KICK, CRASH], [SNARE]].map((items) => drumBeat(items, "quarter"))),
  bar([drumBeat([KICK, CRASH, CHINA], "whole")]),
];

/**
 * The bar counts are 4 + 4 + 9 + 4 + 8 + 8 + 12 + 8 = 57.
 */
export const buildDrumBars = (): readonly BarModel[] => [
  ...wholeRestBars(4),
  rockBeat(CLOSED_HAT, { crash: true }),
  rockBeat(CLOSED_HAT),
  rockBeat(CLOSED_HAT),
  fillBar(CLOSED_HAT),
  ...verseBars(),
  ...preBars(),
  ...chorusBars(),
  ...bridgeBars(),
  ...soloBars(),
  ...codaBars(),
];
