import type { VoiceModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";
import type { TimeSignature } from "../records/master-bar.ts";
import { remember } from "../values.ts";
import { NOTE_VALUES, type NoteValue, TICK_TOLERANCE, TICKS_PER_WHOLE } from "./ticks.ts";

/** How long a beat lasts, dots and tuplet included. Not rounded: tuplets need not last whole ticks. */
export function beatDurationTicks(beat: Pick<BeatModel, "duration" | "dots" | "tuplet">): number {
  const plain = durationTicks(beat.duration) * (DOT_FACTORS[beat.dots ?? 0] ?? DOT_FACTORS[2]);
  return beat.tuplet ? (plain * beat.tuplet.denominator) / beat.tuplet.numerator : plain;
}

/** The undotted note value in ticks. */
export const durationTicks = (duration: NoteValue): number => NOTE_VALUE_TICKS[duration];

const NOTE_VALUE_TICKS = Object.fromEntries(
  NOTE_VALUES.map((value, index) => [value, TICKS_PER_WHOLE / 2 ** index]),
) as Readonly<Record<NoteValue, number>>;

const DOT_FACTORS = [1, 1.5, 1.75] as const;

export type Dots = 0 | 1 | 2;

/** How long a bar of the time signature lasts. */
export const barCapacityTicks = ({ numerator, denominator }: TimeSignature): number =>
  (numerator * TICKS_PER_WHOLE) / denominator;

export const voiceTotalTicks = (voice: VoiceModel): number => sumOfBeats(voice.beats);

const sumOfBeats = (beats: readonly BeatModel[]): number =>
  beats.reduce((ticks, beat) => ticks + beatDurationTicks(beat), 0);

/**
 * Where each beat of a voice starts, and last where the voice ends, in whole ticks. The running sum is rounded,
 * not each beat, so that a septuplet ends where the other voice's half note does.
 */
export const beatStarts = remember(({ beats }: VoiceModel): readonly number[] => {
  const starts = [0];
  let sum = 0;
  for (const beat of beats) {
    sum += beatDurationTicks(beat);
    starts.push(Math.round(sum));
  }
  return starts;
});

/** The beat that starts at the tick of its voice; undefined when none does. */
export const beatStartingAt = (voice: VoiceModel, tick: number): BeatModel | undefined =>
  voice.beats[beatStarts(voice).indexOf(tick)];

/** Where in its voice the beat at the index starts; past the end, where the voice ends. */
export const voiceBeatOffsetTicks = (beats: readonly BeatModel[], index: number): number =>
  beatStarts({ beats: beats.slice(0, Math.max(0, index)) }).at(-1)!;

/*
 * Lengths as notes write them.
 */

/** A length as one note writes it. */
export interface WrittenLength {
  readonly duration: NoteValue;
  readonly dots: Dots;
}

/** The one note value, with up to two dots, that lasts so long; null when there is none. */
export function singleDuration(ticks: number): WrittenLength | null {
  for (const duration of NOTE_VALUES) {
    for (const dots of [0, 1, 2] as const) {
      if (Math.abs(durationTicks(duration) * DOT_FACTORS[dots] - ticks) <= TICK_TOLERANCE) {
        return { duration, dots };
      }
    }
  }
  return null;
}

/**
 * The notes that together last exactly so long: one, dotted if need be, or else undotted ones, longest
 * first. Null when no notes do, as for fractions of tuplets.
 */
export function exactDurationsForTicks(ticks: number): readonly WrittenLength[] | null {
  if (!Number.isFinite(ticks) || ticks <= TICK_TOLERANCE) return null;
  const single = singleDuration(ticks);
  if (single) return [single];
  const { values, rest } = spell(ticks);
  return rest > TICK_TOLERANCE ? null : values.map((duration) => ({ duration, dots: 0 }));
}

/**
 * The undotted rests, longest first, that fill a shortage, given as negative ticks. What is left over
 * below a sixty-fourth stays open. Empty when there is no shortage.
 */
export function restsToFillBar(deltaTicks: number): readonly NoteValue[] {
  if (!Number.isFinite(deltaTicks) || deltaTicks >= -TICK_TOLERANCE) return [];
  return spell(-deltaTicks).values;
}

/** Spells a length in undotted note values, longest first, and says what they leave over. */
function spell(ticks: number): { values: NoteValue[]; rest: number } {
  const values: NoteValue[] = [];
  let rest = ticks;
  if (!(ticks <= LONGEST_SPELLED_TICKS)) return { values, rest };
  for (const value of NOTE_VALUES) {
    while (rest - durationTicks(value) > -TICK_TOLERANCE) {
      values.push(value);
      rest -= durationTicks(value);
    }
  }
  return { values, rest };
}

/** No bar of a sound song is longer. Lengths beyond are not spelled, so that none can exhaust the memory. */
const LONGEST_SPELLED_TICKS = 1000 * TICKS_PER_WHOLE;
