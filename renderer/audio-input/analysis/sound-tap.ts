import type { FrameMode } from "../audio-input-store.ts";

/** Where the sound to analyse comes from: an audio context and a node of it, or their likenesses. */
export interface AnalysisInput {
  readonly context: {
    readonly sampleRate: number;
    readonly currentTime: number;
    createAnalyser(): SignalAnalyser;
    createBiquadFilter(): SignalFilter;
  };
  readonly node: { connect(target: unknown): void; disconnect(target?: unknown): void };
  readonly isVirtual: boolean;
}

/** The part of an analyser node that listening to an instrument needs. */
interface SignalAnalyser {
  fftSize: number;
  smoothingTimeConstant: number;
  getFloatTimeDomainData(buffer: Float32Array<ArrayBuffer>): void;
  connect(target: unknown): void;
  disconnect(): void;
}

interface SignalFilter {
  type: string;
  readonly frequency: { value: number };
  readonly Q: { value: number };
  connect(target: unknown): void;
  disconnect(): void;
}

type InputContext = AnalysisInput["context"];

type SignalNode = Pick<AnalysisInput["node"], "connect" | "disconnect">;

/** A piece of sound, and when it ended. Another one has its place in memory as soon as it is asked for. */
export interface SoundFrame {
  readonly samples: Float32Array;
  readonly time: number;
}

/** Frames follow each other after so many samples. */
const HOP_SAMPLES = 512;

/** All that an analyser can remember: a page may be busy for more than half a second. */
const MEMORY = 32_768;

/** Interfaces with two or four times the usual sample rate are heard at the usual one, which frames are made for. */
const USUAL_SAMPLE_RATE = 48_000;

/**
 * The sound of an input in overlapping frames, as many samples long as asked for. For low instruments they reach back
 * twice as far, at half the rate.
 */
export class SoundTap {
  /** Of the frames. */
  readonly sampleRate: number;
  /** How far back a frame reaches. */
  readonly frameSeconds: number;
  readonly #context: InputContext;
  readonly #source: SignalNode;
  readonly #inlet: SignalNode;
  readonly #analyser: ReturnType<InputContext["createAnalyser"]>;
  /** How many samples of the input make one of a frame. */
  readonly #step: number;
  readonly #frame: Float32Array;
  readonly #memory: Float32Array<ArrayBuffer>;
  /** Ends are counted in samples of the input: of the memory, and of the last new frame. */
  #memoryEnd = 0;
  #lastEnd: number;

  constructor({ context, node }: AnalysisInput, frameLength: number, frameMode: FrameMode) {
    const isLow = frameMode === "low";
    this.#context = context;
    this.#step = usualStep(context) * (isLow ? 2 : 1);
    this.sampleRate = context.sampleRate / this.#step;
    this.frameSeconds = frameLength / this.sampleRate;
    this.#frame = new Float32Array(frameLength);
    this.#memory = new Float32Array(MEMORY);
    this.#lastEnd = this.#sampleAt(context.currentTime);
    this.#analyser = context.createAnalyser();
    this.#analyser.fftSize = this.#memory.length;
    this.#analyser.smoothingTimeConstant = 0;
    this.#source = node;
    this.#inlet = isLow ? lowpassBefore(context, this.#analyser) : this.#analyser;
    node.connect(this.#inlet);
  }

  /** What was heard just now. */
  newestFrame(): SoundFrame {
    this.#remember();
    return this.#frameUntil(this.#memoryEnd);
  }

  /** What ended at a time not long ago, as long as asked for. */
  frameAt(time: number, length = this.#frame.length): SoundFrame {
    this.#remember();
    return this.#frameUntil(this.#sampleAt(time), new Float32Array(length));
  }

  /**
   * The frames since the last call, oldest first and one hop apart, however unevenly the page comes to call: an attack
   * that it was too busy to hear is still remembered.
   */
  *newFrames(): Generator<SoundFrame, void, undefined> {
    this.#remember();
    const hop = hopSamples(this.#context);
    this.#lastEnd = Math.max(this.#lastEnd, this.#memoryEnd - this.#memory.length + this.#rawLength);
    while (this.#lastEnd + hop <= this.#memoryEnd) {
      this.#lastEnd += hop;
      yield this.#frameUntil(this.#lastEnd);
    }
  }

  disconnect(): void {
    try {
      this.#source.disconnect(this.#inlet);
    } catch {
      // The input was unplugged before.
    }
  }

  /** Of a frame, in samples of the input. */
  get #rawLength(): number {
    return this.#frame.length * this.#step;
  }

  #sampleAt(time: number): number {
    return Math.round(time * this.#context.sampleRate);
  }

  #remember(): void {
    this.#analyser.getFloatTimeDomainData(this.#memory);
    this.#memoryEnd = this.#sampleAt(this.#context.currentTime);
  }

  #frameUntil(end: number, frame = this.#frame): SoundFrame {
    const start = Math.max(0, this.#memory.length - (this.#memoryEnd - end) - frame.length * this.#step);
    for (let index = 0; index < frame.length; index += 1) {
      let sum = 0;
      for (let part = 0; part < this.#step; part += 1)
        sum += this.#memory[start + index * this.#step + part]!;
      frame[index] = sum / this.#step;
    }
    return { samples: frame, time: end / this.#context.sampleRate };
  }
}

/** The time between two frames, in milliseconds. */
export const hopMilliseconds = (context: InputContext): number =>
  (hopSamples(context) / context.sampleRate) * 1000;

const hopSamples = (context: InputContext): number => HOP_SAMPLES * usualStep(context);

const usualStep = ({ sampleRate }: InputContext): number =>
  Math.max(1, Math.round(sampleRate / USUAL_SAMPLE_RATE));

/** Takes out what would come back as wrong tones when samples are left out. Its Q is in decibels. */
const ANTIALIAS = { type: "lowpass", hz: 6000, q: -3 } as const;

function lowpassBefore(context: InputContext, target: SignalNode): SignalNode {
  const filters = [context.createBiquadFilter(), context.createBiquadFilter()] as const;
  for (const filter of filters) {
    filter.type = ANTIALIAS.type;
    filter.frequency.value = ANTIALIAS.hz;
    filter.Q.value = ANTIALIAS.q;
  }
  filters[0].connect(filters[1]);
  filters[1].connect(target);
  return filters[0];
}
