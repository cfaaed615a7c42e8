import { clamp } from "@quavrelle/model";
import { frameRms } from "../../sound/index.ts";

/** The key of the reference pitch, A4. */
const A4 = 69;

export const DEFAULT_A4_HZ = 440;
export const MIN_A4_HZ = 415;
export const MAX_A4_HZ = 466;

export const clampA4Hz = (value: number): number =>
  Number.isFinite(value) ? clamp(value, MIN_A4_HZ, MAX_A4_HZ) : DEFAULT_A4_HZ;

/** A frequency as a musician reads it: the nearest note, and how far from it, −50 up to but not including 50. */
export interface PitchReading {
  readonly hz: number;
  readonly midi: number;
  readonly cents: number;
}

/** Null for what is no frequency. */
export function pitchReadingOf(hz: number, a4Hz = DEFAULT_A4_HZ): PitchReading | null {
  if (!Number.isFinite(hz) || hz <= 0) return null;
  const midi = Math.round(midiOfFrequency(hz, a4Hz));
  return { hz, midi, cents: centsBetweenHz(hz, frequencyOfMidi(midi, a4Hz)) };
}

export const frequencyOfMidi = (midi: number, a4Hz = DEFAULT_A4_HZ): number => a4Hz * 2 ** ((midi - A4) / 12);

/** The key of a frequency, with its fraction. */
export const midiOfFrequency = (hz: number, a4Hz = DEFAULT_A4_HZ): number => A4 + 12 * Math.log2(hz / a4Hz);

/** How far `a` is above `b`. */
export const centsBetweenHz = (a: number, b: number): number => 1200 * Math.log2(a / b);

/** Quieter than this, in decibels below full scale, counts as silence. */
export const SILENCE_DBFS = -50;

export const dbfs = (rms: number): number => (rms > 0 ? 20 * Math.log10(rms) : Number.NEGATIVE_INFINITY);

/** What a short piece of sound seems to be. */
export interface PitchEstimate {
  readonly hz: number;
  /** 0 to 1. */
  readonly confidence: number;
  readonly rms: number;
}

/** How different a sound may be from itself one period later, where 1 is as different as on average. */
const THRESHOLD = 0.15;

export const MIN_HZ = 40;
const MAX_HZ = 2000;

/**
 * The pitch of a frame, or null when it is silent or has none. The frame must hold two periods of the lowest
 * pitch.
 *
 * YIN: a sound is like itself after one period, and after no shorter time. So the first time at which the
 * difference falls to nearly nothing is the period, where a mere search for the best likeness is often an
 * octave too low.
 */
export function yinPitch(frame: Float32Array, sampleRate: number, minHz = MIN_HZ): PitchEstimate | null {
  const rms = frameRms(frame);
  if (dbfs(rms) < SILENCE_DBFS) return null;
  const window = Math.floor(frame.length / 2);
  const longest = Math.min(window - 1, Math.ceil(sampleRate / minHz));
  const period = shortestPeriod((lag) => differenceAt(frame, window, lag), longest, sampleRate);
  return period && { ...period, rms };
}

/** The first lag at which a sound hardly differs from itself, as a frequency; null when there is none. */
export function shortestPeriod(
  differenceAtLag: (lag: number) => number,
  longest: number,
  sampleRate: number,
): Omit<PitchEstimate, "rms"> | null {
  /** The difference at each lag, relative to the mean of all shorter ones. */
  const differences = [1];
  let sum = 0;
  let best = 0;
  for (let lag = 1; lag <= longest; lag += 1) {
    const difference = differenceAtLag(lag);
    sum += difference;
    const relative = sum > 0 ? (difference * lag) / sum : 1;
    differences.push(relative);
    if (relative < THRESHOLD) {
      if (best === 0 || relative < differences[best]!) best = lag;
    } else if (best > 0) {
      const hz = sampleRate / interpolateMinimum(differences, best);
      // What whistles higher is no string. Two of its periods would pass for one.
      return hz > MAX_HZ ? null : { hz, confidence: Math.min(1, 1 - differences[best]!) };
    }
  }
  return null;
}

/** How much the first samples differ from those so much later. Their number must be a multiple of four. */
export function differenceAt(frame: Float32Array, window: number, lag: number): number {
  // Four sums side by side are more than twice as fast as one, in which each addition waits for the last.
  let a = 0;
  let b = 0;
  let c = 0;
  let d = 0;
  for (let index = 0; index < window; index += 4) {
    const later = index + lag;
    a += (frame[index]! - frame[later]!) ** 2;
    b += (frame[index + 1]! - frame[later + 1]!) ** 2;
    c += (frame[index + 2]! - frame[later + 2]!) ** 2;
    d += (frame[index + 3]! - frame[later + 3]!) ** 2;
  }
  return a + b + c + d;
}

/** Where the lowest point lies, between two entries, when a parabola runs through this one and its neighbours. */
export function interpolateMinimum(values: ArrayLike<number>, index: number): number {
  const before = values[index - 1]!;
  const here = values[index]!;
  const after = values[index + 1]!;
  const bend = before - 2 * here + after;
  return bend > 0 ? index + (before - after) / (2 * bend) : index;
}
