import { frameRms } from "../../sound/index.ts";
import {
  centsBetweenHz,
  differenceAt,
  frequencyOfMidi,
  interpolateMinimum,
  type PitchReading,
  pitchReadingOf,
  yinPitch,
} from "../analysis/pitch.ts";
import { type AnalysisInput, SoundTap } from "../analysis/sound-tap.ts";
import type { FrameMode } from "../audio-input-store.ts";

export interface TunerAnalysis {
  /** Null when no note has been heard for a moment. */
  readonly reading: PitchReading | null;
  readonly rms: number;
}

/** The filter needs the first half of it to settle. */
const FRAME_LENGTH = 4096;
const PITCH_LENGTH = 2048;
const LOWEST_HZ = 20;
/** The needle shows the middle of what was read in this time. */
const SMOOTHING_SECONDS = 0.1;
const REACH_CENTS = 60;

/** Reads the pitch of a string as finely as a tuner must. Call `analyze` once for each hop. */
export class TunerAnalyzer {
  readonly #tap: SoundTap;
  readonly #minHz: number | undefined;
  readonly #a4Hz: number;
  readonly #filtered = new Float32Array(FRAME_LENGTH);
  #heard: readonly { readonly time: number; readonly hz: number }[] = [];

  constructor(input: AnalysisInput, frameMode: FrameMode, a4Hz: number) {
    this.#tap = new SoundTap(input, FRAME_LENGTH, frameMode);
    this.#minHz = frameMode === "low" ? LOWEST_HZ : undefined;
    this.#a4Hz = a4Hz;
  }

  analyze(): TunerAnalysis {
    const { samples, time } = this.#tap.newestFrame();
    const { sampleRate } = this.#tap;
    const newest = samples.subarray(-PITCH_LENGTH);
    const estimate = yinPitch(newest, sampleRate, this.#minHz);
    this.#heard = this.#heard.filter((heard) => heard.time > time - SMOOTHING_SECONDS);
    if (estimate) {
      const hz = refinePitch(samples, sampleRate, estimate.hz, this.#filtered) ?? estimate.hz;
      this.#heard = [...this.#heard, { time, hz }];
    }
    const hz = median(this.#heard.map((heard) => heard.hz));
    return {
      reading: hz === null ? null : pitchReadingOf(hz, this.#a4Hz),
      rms: estimate?.rms ?? frameRms(newest),
    };
  }

  dispose(): void {
    this.#tap.disconnect();
  }
}

/**
 * The pitch near a first estimate, found in the lowest partials alone. Null when there is none within reach.
 * `filtered` is memory to work in, as long as the frame.
 */
function refinePitch(
  frame: Float32Array,
  sampleRate: number,
  hz: number,
  filtered: Float32Array,
): number | null {
  const window = PITCH_LENGTH / 2;
  const period = sampleRate / hz;
  const reach = 2 ** (REACH_CENTS / 1200);
  const shortest = Math.min(Math.floor(period / reach), Math.round(period) - 1);
  const longest = Math.max(Math.ceil(period * reach), Math.round(period) + 1);
  if (shortest < 2 || longest >= window) return null;

  bandpass(frame, sampleRate, hz, filtered);
  const newest = filtered.subarray(-PITCH_LENGTH);
  const differences = Array.from({ length: longest - shortest + 1 }, (_, index) =>
    differenceAt(newest, window, shortest + index),
  );
  const best = differences.indexOf(Math.min(...differences));
  if (best === 0 || best === differences.length - 1) return null;
  const refined = sampleRate / (shortest + interpolateMinimum(differences, best));
  return Math.abs(centsBetweenHz(refined, hz)) > REACH_CENTS ? null : refined;
}

function median(values: readonly number[]): number | null {
  const sorted = values.toSorted((a, b) => a - b);
  const upper = sorted[Math.floor(sorted.length / 2)];
  const lower = sorted[Math.floor((sorted.length - 1) / 2)];
  return upper === undefined || lower === undefined ? null : (lower + upper) / 2;
}

/** Both together are a Butterworth filter of the fourth order. */
const FOURTH_ORDER_QS = [0.5411961, 1.306563] as const;

/**
 * Writes what of the frame lies around a pitch into `output`: its first partials, without the high ones, which a
 * stiff string sounds too sharp.
 */
function bandpass(frame: Float32Array, sampleRate: number, hz: number, output: Float32Array): void {
  output.set(frame);
  if (3 * hz < 0.45 * sampleRate)
    for (const q of FOURTH_ORDER_QS) applyInPlace(biquad("lowpass", sampleRate, 3 * hz, q), output);
  applyInPlace(biquad("highpass", sampleRate, 0.7 * hz, Math.SQRT1_2), output);
}

/** A filter of two poles: y = b0·x + b1·x₋₁ + b2·x₋₂ − a1·y₋₁ − a2·y₋₂. */
interface Biquad {
  readonly b0: number;
  readonly b1: number;
  readonly b2: number;
  readonly a1: number;
  readonly a2: number;
}

/** By the formulas of Robert Bristow-Johnson's Audio EQ Cookbook. */
function biquad(type: "lowpass" | "highpass", sampleRate: number, hz: number, q: number): Biquad {
  const turn = (2 * Math.PI * hz) / sampleRate;
  const alpha = Math.sin(turn) / (2 * q);
  const a0 = 1 + alpha;
  const sign = type === "lowpass" ? 1 : -1;
  const outer = (1 - sign * Math.cos(turn)) / 2 / a0;
  return { b0: outer, b1: sign * 2 * outer, b2: outer, a1: (-2 * Math.cos(turn)) / a0, a2: (1 - alpha) / a0 };
}

function applyInPlace({ b0, b1, b2, a1, a2 }: Biquad, samples: Float32Array): void {
  let x1 = 0;
  let x2 = 0;
  let y1 = 0;
  let y2 = 0;
  for (let index = 0; index < samples.length; index += 1) {
    const x = samples[index]!;
    const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
    samples[index] = y;
  }
}

const IN_TUNE_CENTS = 3;
const OUT_OF_TUNE_CENTS = 5;
/** Farther away it is another note. */
const HALF_STEP_CENTS = 50;
const NEAR_CENTS = 15;
const CENTS_PER_LED = 4.7;
/** A string is in tune, or out of it, when it has been for so long. */
const HOLD_MS = 600;

/** On each side of the one in the middle. */
export const LEDS = 10;

type TuneZone = "in" | "near" | "far";

export function tuneZone(cents: number): TuneZone {
  const distance = Math.abs(cents);
  if (distance <= IN_TUNE_CENTS) return "in";
  return distance <= NEAR_CENTS ? "near" : "far";
}

/** Which light shows the offset: 0 in the middle, −10 at the flat end, 10 at the sharp one. */
export function ledIndex(cents: number): number {
  const beyond = Math.abs(cents) - IN_TUNE_CENTS;
  return beyond <= 0 ? 0 : Math.sign(cents) * Math.min(LEDS, Math.ceil(beyond / CENTS_PER_LED));
}

/** The string that is meant by a pitch; null where there are none. */
export function nearestStringIndex(hz: number, tuning: readonly number[], a4Hz: number): number | null {
  const distances = tuning.map((midi) => Math.abs(centsBetweenHz(hz, frequencyOfMidi(midi, a4Hz))));
  return distances.length > 0 ? distances.indexOf(Math.min(...distances)) : null;
}

/**
 * Which strings a pitch says are in tune, and which are out of it. Null for those that it says nothing of: it is another
 * note, or near enough to leave things as they are.
 */
export const stringsInTune = (
  hz: number,
  tuning: readonly number[],
  a4Hz: number,
): readonly (boolean | null)[] =>
  tuning.map((midi) => {
    const distance = Math.abs(centsBetweenHz(hz, frequencyOfMidi(midi, a4Hz)));
    if (distance <= IN_TUNE_CENTS) return true;
    return distance >= OUT_OF_TUNE_CENTS && distance <= HALF_STEP_CENTS ? false : null;
  });

/** Hears over time what is said of the strings; gives it back once it has been the same for long enough. */
export function createTunedHold(): (
  strings: readonly (boolean | null)[],
  nowMs: number,
) => readonly (boolean | null)[] {
  let held = "";
  let since = 0;
  return (strings, nowMs) => {
    const heard = strings.join();
    if (heard !== held) {
      held = heard;
      since = nowMs;
    }
    return nowMs - since >= HOLD_MS ? strings : [];
  };
}
