/*
 * Small builders from which the sample songs write their beats and bars. Beats go into bars, and
 * lists of bars then pass through the `with…` functions, which give back changed copies and leave
 * their input alone. These can therefore be nested, and a bar used in several places can be marked
 * in just one of them.
 */
import type {
  BarModel,
  BeatModel,
  Clef,
  Crescendo,
  Dynamics,
  MasterBarModel,
  NoteValue,
  TempoChange,
} from "@quavrelle/model";
import type { BeatExtras } from "./strings.ts";

/**
 * The extras are spread before `isRest` and `notes`, so they can't turn the rest into a sounding
 * beat.
 */
export const rest = (duration: NoteValue, beatExtras?: BeatExtras): BeatModel => ({
  duration,
  ...beatExtras,
  isRest: true,
  notes: [],
});

/**
 * Three in the time of two: three eighths last one quarter. A tuplet that the beat already has is
 * replaced.
 */
export const triplet = (beat: BeatModel): BeatModel => ({
  ...beat,
  tuplet: { numerator: 3, denominator: 2 },
});

/**
 * Six in the time of four: six sixteenths last one quarter.
 */
export const sextuplet = (beat: BeatModel): BeatModel => ({
  ...beat,
  tuplet: { numerator: 6, denominator: 4 },
});

export const bar = (beats: readonly BeatModel[]): BarModel => ({ voices: [{ beats }] });

export const twoVoiceBar = (first: readonly BeatModel[], second: readonly BeatModel[]): BarModel => ({
  voices: [{ beats: first }, { beats: second }],
});

const wholeRestBar = (): BarModel => bar([rest("whole")]);

/**
 * Makes a new object for each bar; a count of 0 gives an empty list.
 */
export const wholeRestBars = (count: number): readonly BarModel[] =>
  Array.from({ length: count }, wholeRestBar);

export const withClef = (bars: readonly BarModel[], clef: Clef): readonly BarModel[] =>
  bars.map((each) => ({ ...each, clef }));

/** The voices under the first may have dynamics of their own. */
export const withDynamics = (
  bars: readonly BarModel[],
  dynamics: Dynamics,
  accompaniment = dynamics,
): readonly BarModel[] =>
  withOnNotes(bars, (voiceIndex) => ({ dynamics: voiceIndex === 0 ? dynamics : accompaniment }));

/**
 * `withOnNotes` is declared further down, which works because it is looked up only when this is
 * called.
 */
export const withCrescendo = (bars: readonly BarModel[], crescendo: Crescendo): readonly BarModel[] =>
  withOnNotes(bars, () => ({ crescendo }));

/** Rests stay as they are. */
const withOnNotes = (
  bars: readonly BarModel[],
  extrasOf: (voiceIndex: number) => BeatExtras,
): readonly BarModel[] =>
  bars.map((each) => ({
    ...each,
    voices: each.voices.map(({ beats }, voiceIndex) => ({
      beats: beats.map((beat) => (beat.isRest ? beat : { ...beat, ...extrasOf(voiceIndex) })),
    })),
  }));

export const ritardando = (bpm: number): TempoChange => ({ position: 0, bpm, label: "rit." });

/** So many bars, of which only those named by their number, the first being 1, hold anything. */
export const masterBarList = (
  count: number,
  numbered: Readonly<Record<number, MasterBarModel>>,
): readonly MasterBarModel[] => Array.from({ length: count }, (_, index) => numbered[index + 1] ?? {});
