import { clamp } from "@quavrelle/model";

export const DEFAULT_MASTER_GAIN = 0.8;

const MIN_INPUT_GAIN = 0.25;
export const MAX_INPUT_GAIN = 16;

/** A meter shows the RMS level times this, in percent: it is full at a third. */
export const LEVEL_METER_SCALE = 300;

export const clampMasterGain = (gain: number): number =>
  Number.isFinite(gain) ? clamp(gain, 0, 1) : DEFAULT_MASTER_GAIN;

export const clampInputGain = (gain: number): number =>
  Number.isFinite(gain) ? clamp(gain, MIN_INPUT_GAIN, MAX_INPUT_GAIN) : 1;

export const gainToDb = (gain: number): number => 20 * Math.log10(gain);

/** The gain in decibels as the user reads it: "+6.0 dB". */
export function formatTrimDb(gain: number): string {
  const decibels = Math.round(gainToDb(gain) * 10) / 10;
  return `${decibels >= 0 ? "+" : ""}${(decibels || 0).toFixed(1)} dB`;
}

/** How loud a stretch of sound is, 0 to 1. */
export function frameRms(frame: Float32Array): number {
  if (frame.length === 0) return 0;
  let energy = 0;
  for (const sample of frame) energy += sample * sample;
  return Math.sqrt(energy / frame.length);
}

/** Reads how loud a node is that an analyser listens to: the RMS of its latest samples. */
export class RmsMeter {
  readonly #analyser: AnalyserNode;
  readonly #samples: Float32Array<ArrayBuffer>;

  constructor(analyser: AnalyserNode) {
    this.#analyser = analyser;
    this.#samples = new Float32Array(analyser.fftSize);
  }

  read(): number {
    this.#analyser.getFloatTimeDomainData(this.#samples);
    return frameRms(this.#samples);
  }
}
