import { frameRms } from "../frame-rms.ts";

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
