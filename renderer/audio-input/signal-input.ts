import { frameRms } from "../audio/index.ts";
import type { AnalysisInput } from "./analysis-input.ts";

const DEFAULT_SAMPLE_RATE = 48_000;
/** What an analyser hears at once, if it doesn't say. */
const FRAME_LENGTH = 2048;
/** Keeps a time that is a sample's very own from falling to the sample before. */
const INDEX_TOLERANCE = 1e-6;

interface Signal {
  readonly samples: Float32Array;
  readonly sampleRate: number;
  /** When the first sample is heard, on the clock of `seconds`. */
  readonly startSeconds: number;
}

const unconnected = { connect: () => {}, disconnect: () => {} };

/** An input that hears given samples, at whatever time its owner says it is. */
export class SignalInput implements AnalysisInput {
  readonly isVirtual = true;
  readonly node = unconnected;
  readonly context: AnalysisInput["context"];
  /** The time of its clock. */
  seconds = 0;
  /** Null is silence, as is all before and after the samples. */
  signal: Signal | null = null;

  constructor() {
    const now = () => this.seconds;
    const rate = () => this.signal?.sampleRate ?? DEFAULT_SAMPLE_RATE;
    this.context = {
      get sampleRate() {
        return rate();
      },
      get currentTime() {
        return now();
      },
      createAnalyser: () => ({
        ...unconnected,
        fftSize: FRAME_LENGTH,
        smoothingTimeConstant: 0,
        getFloatTimeDomainData: this.#read,
      }),
      createBiquadFilter: () => ({
        ...unconnected,
        type: "lowpass",
        frequency: { value: 0 },
        Q: { value: 0 },
      }),
    };
  }

  /** The loudness of what is heard now. */
  level(): number {
    const heard = new Float32Array(FRAME_LENGTH);
    this.#read(heard);
    return frameRms(heard);
  }

  /** Fills the buffer with what was heard last. */
  readonly #read = (buffer: Float32Array): void => {
    buffer.fill(0);
    if (!this.signal) return;
    const { samples, sampleRate, startSeconds } = this.signal;
    const end = Math.floor((this.seconds - startSeconds) * sampleRate + INDEX_TOLERANCE);
    const first = end - buffer.length;
    for (let at = Math.max(0, -first); at < buffer.length; at++) buffer[at] = samples[first + at] ?? 0;
  };
}
