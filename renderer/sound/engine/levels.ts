import { clamp, type PedalSlotModel } from "@quavrelle/model";
import type { AudioBufferMode, PedalChain } from "../boards/pedalboard-store.ts";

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

interface LatencyParts {
  readonly baseSeconds: number;
  readonly outputSeconds: number;
  readonly engineSeconds: number;
  /** Null while no input is open, or when it doesn't say. */
  readonly inputSeconds: number | null;
}

/** The platform's compressor looks this far ahead. The limiter at the end of the engine is one too. */
export const COMPRESSOR_SECONDS = 0.006;

const pedalLatencySeconds = ({ type, bypass }: PedalSlotModel): number =>
  type === "compressor" && !bypass ? COMPRESSOR_SECONDS : 0;

const chainLatencySeconds = (chain: PedalChain): number =>
  chain.reduce((sum, pedal) => sum + pedalLatencySeconds(pedal), 0);

/** What live input waits for between the instrument's pedals and the speakers. */
export const liveEngineLatencySeconds = (chain: PedalChain): number =>
  chainLatencySeconds(chain) + COMPRESSOR_SECONDS;

/** What to ask the platform for: 0 is the smallest buffer that the device allows. */
export const latencyHintFor = (mode: AudioBufferMode): AudioContextLatencyCategory | number =>
  mode === "low" ? 0 : "interactive";

/** From the string to the ear. Without a known input latency the total is only a lower bound. */
export const latencyBreakdown = ({
  baseSeconds,
  outputSeconds,
  engineSeconds,
  inputSeconds,
}: LatencyParts) => ({
  totalSeconds: baseSeconds + outputSeconds + engineSeconds + (inputSeconds ?? 0),
  isComplete: inputSeconds !== null,
});

/** How much earlier than it was heard a recorded note was played: pedals don't delay what is recorded. */
export const recordingLatencySeconds = (
  parts: Omit<LatencyParts, "engineSeconds">,
  extraMilliseconds: number,
): number =>
  latencyBreakdown({ ...parts, engineSeconds: COMPRESSOR_SECONDS }).totalSeconds + extraMilliseconds / 1000;

/** No sound in the engine is ever as loud. A power of two. */
const LOUDEST = 32;

/**
 * What a sound runs through before it meets others. The platform adds up what comes together in a node in an order
 * that changes from run to run, and with it the last digits of the sum. Rounded to steps that nobody hears, sounds
 * add up to the same in any order: a song gives the same file every time.
 */
export const createRounding = (context: BaseAudioContext): readonly [GainNode, WaveShaperNode] => [
  new GainNode(context, { gain: 1 / LOUDEST }),
  new WaveShaperNode(context, { curve: Float32Array.of(-LOUDEST, LOUDEST) }),
];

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

/** Keeps the value under the key; null takes it out. */
export function setOrDelete<Key, Value>(map: Map<Key, Value>, key: Key, value: Value | null): void {
  if (value === null) map.delete(key);
  else map.set(key, value);
}
