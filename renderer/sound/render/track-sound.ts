import { QUANTUM } from "../nodes.ts";
import { memoryOf } from "../pedals/pedal-modules.ts";
import { KernelSound } from "./kernel-sound.ts";
import { isKernelPlaying, SAMPLE_RATE } from "./score.ts";
import { type Part, renderStretch } from "./stretch.ts";

/** Until a new compressor has come to its level, and a filter has forgotten how it began. */
const SETTLE_SECONDS = 0.5;
/** Longer than any note rings on after its end. */
const RELEASE_SECONDS = 3;

interface TrackSoundOptions extends Part {
  /** The string kernel's; null when nothing of the track needs it. */
  readonly wasmBytes: ArrayBuffer | null;
  readonly createContext: (frames: number) => OfflineAudioContext;
}

/** One track of a song, as it is heard in the mix. It is rendered piece by piece. */
export class TrackSound {
  readonly #options: TrackSoundOptions;
  readonly #kernelSound: KernelSound | null;
  readonly #memorySeconds: number;

  constructor(options: TrackSoundOptions) {
    const { score, wasmBytes } = options;
    this.#options = options;
    this.#kernelSound = wasmBytes && isKernelPlaying(score) ? new KernelSound(wasmBytes, score) : null;
    this.#memorySeconds = Math.max(...score.routes.map(({ route }) => memoryOf(route?.chain ?? [])));
  }

  dispose(): void {
    this.#kernelSound?.dispose();
  }

  /**
   * Where a context has to begin, so that from a frame on it sounds as if it had played all the time: with all that its
   * pedals still remember there, and the notes that were on then. Every context begins with a quantum.
   */
  beginFor(frame: number): number {
    const since = frame / SAMPLE_RATE - this.#memorySeconds - SETTLE_SECONDS;
    const first = this.#options.score.notes.reduce(
      (earliest, { request, endsAt }) =>
        endsAt + RELEASE_SECONDS > since ? Math.min(earliest, request.atTime) : earliest,
      since,
    );
    return Math.max(0, Math.floor((first * SAMPLE_RATE) / QUANTUM) * QUANTUM);
  }

  /** The samples between two frames. To be asked for one piece after the other; `onFrames` hears of what is done. */
  async render(
    from: number,
    to: number,
    onFrames: (frames: number) => void,
  ): Promise<readonly Float32Array<ArrayBuffer>[]> {
    const begin = this.beginFor(from);
    const kernelSound = await this.#kernelSound?.read({ from: begin, to, keepFrom: this.beginFor(to) });
    const rendered = await renderStretch(this.#options, {
      context: this.#options.createContext(to - begin),
      begin,
      kernelSound,
      onFrames,
    });
    kernelSound?.forEach(letGo);
    return [0, 1].map((channel) => rendered.getChannelData(channel).subarray(from - begin));
  }
}

/** Frees the memory of samples at once. Until it is collected, a long song would fill more than a gigabyte. */
export const letGo = (samples: Float32Array<ArrayBuffer>): void => {
  samples.buffer.transfer(0);
};
