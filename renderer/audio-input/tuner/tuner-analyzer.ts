import { frameRms } from "../../audio/index.ts";
import type { FrameMode } from "../../contracts/index.ts";
import { interpolateMinimum } from "../analysis/minimum.ts";
import { centsBetweenHz, type PitchReading, pitchReadingOf } from "../analysis/pitch.ts";
import { SoundTap } from "../analysis/sound-tap.ts";
import { differenceAt, yinPitch } from "../analysis/yin.ts";
import type { AnalysisInput } from "../analysis-input.ts";
import { bandpass } from "./bandpass.ts";

/** The filter needs the first half of it to settle. */
const FRAME_LENGTH = 4096;
const PITCH_LENGTH = 2048;
const LOWEST_HZ = 20;
/** The needle shows the middle of what was read in this time. */
const SMOOTHING_SECONDS = 0.1;
const REACH_CENTS = 60;

export interface TunerAnalysis {
  /** Null when no note has been heard for a moment. */
  readonly reading: PitchReading | null;
  readonly rms: number;
}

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
export function refinePitch(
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
