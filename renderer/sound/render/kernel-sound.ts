/*
 * Hands the strings or drums of one track to a worker and turns its replies into promises. The
 * constructor posts the part before a read can post its request; the worker then gives one answer
 * to each request in the same order, so a plain queue matches them.
 */
import type { KernelAnswer, KernelPart, KernelRequest } from "./kernel-worker.ts";
import { SAMPLE_RATE, type TrackScore } from "./score.ts";

/** What the kernel plays of one track, rendered in a worker of its own. */
export class KernelSound {
  readonly #worker = new Worker(new URL("./kernel-worker.ts", import.meta.url), { type: "module" });
  readonly #waiting: PromiseWithResolvers<readonly Float32Array<ArrayBuffer>[]>[] = [];

  constructor(wasmBytes: ArrayBuffer, { strings, drums }: TrackScore) {
    this.#worker.onmessage = ({ data }: MessageEvent<KernelAnswer>) => {
      const { resolve, reject } = this.#waiting.shift()!;
      if ("fault" in data) reject(new Error(data.fault));
      else resolve(data);
    };
    this.#worker.onerror = ({ message }) => {
      // An error of the worker itself belongs to no single request, so everyone who waits is
      // rejected.
      for (const { reject } of this.#waiting.splice(0))
        reject(new Error(message || "the worker for strings and drums did not start"));
    };
    const play = drums.length > 0 ? { drums } : { strings };
    // Drum hits are panned and need two channels. The bytes are posted without a transfer, so
    // other tracks can still use them.
    const part: KernelPart = { sampleRate: SAMPLE_RATE, wasmBytes, channels: drums.length > 0 ? 2 : 1, play };
    this.#worker.postMessage(part);
  }

  /** Its channels between two frames. */
  read(request: KernelRequest): Promise<readonly Float32Array<ArrayBuffer>[]> {
    const answer = Promise.withResolvers<readonly Float32Array<ArrayBuffer>[]>();
    this.#waiting.push(answer);
    this.#worker.postMessage(request);
    return answer.promise;
  }

  /**
   * Reads that still wait are never settled after this.
   */
  dispose(): void {
    this.#worker.terminate();
  }
}
