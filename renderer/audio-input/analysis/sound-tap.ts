import type { FrameMode } from "../../contracts/index.ts";
import type { AnalysisInput } from "../analysis-input.ts";

/** Takes out what would come back as wrong tones when every other sample is left out. Its Q is in decibels. */
const ANTIALIAS = { type: "lowpass", hz: 6000, q: -3 } as const;

/** Listeners read the newest sound again after so many samples of the input. */
const HOP_SAMPLES = 512;

/** The time between two readings, in milliseconds. */
export const hopMilliseconds = ({ sampleRate }: AnalysisInput["context"]): number =>
  (HOP_SAMPLES / sampleRate) * 1000;

type SignalNode = Pick<AnalysisInput["node"], "connect" | "disconnect">;

/**
 * The newest sound of an input, as many samples as asked for. For low instruments it reaches back twice as far, at
 * half the rate.
 */
export class SoundTap {
  /** Of the frames that `read` gives. */
  readonly sampleRate: number;
  /** How far back a frame reaches. */
  readonly frameSeconds: number;
  readonly #source: SignalNode;
  readonly #inlet: SignalNode;
  readonly #analyser: ReturnType<AnalysisInput["context"]["createAnalyser"]>;
  readonly #heard: Float32Array<ArrayBuffer>;
  readonly #frame: Float32Array<ArrayBuffer>;

  constructor({ context, node }: AnalysisInput, frameLength: number, frameMode: FrameMode) {
    const step = frameMode === "low" ? 2 : 1;
    this.sampleRate = context.sampleRate / step;
    this.frameSeconds = frameLength / this.sampleRate;
    this.#frame = new Float32Array(frameLength);
    this.#heard = step === 1 ? this.#frame : new Float32Array(frameLength * step);
    this.#analyser = context.createAnalyser();
    this.#analyser.fftSize = this.#heard.length;
    this.#analyser.smoothingTimeConstant = 0;
    this.#source = node;
    this.#inlet = step === 1 ? this.#analyser : lowpassBefore(context, this.#analyser);
    node.connect(this.#inlet);
  }

  /** The same array each time, with other samples. */
  read(): Float32Array {
    this.#analyser.getFloatTimeDomainData(this.#heard);
    if (this.#heard !== this.#frame)
      for (let index = 0; index < this.#frame.length; index += 1)
        this.#frame[index] = (this.#heard[2 * index]! + this.#heard[2 * index + 1]!) / 2;
    return this.#frame;
  }

  disconnect(): void {
    try {
      this.#source.disconnect(this.#inlet);
    } catch {
      // The input was unplugged before.
    }
  }
}

function lowpassBefore(context: AnalysisInput["context"], target: SignalNode): SignalNode {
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
