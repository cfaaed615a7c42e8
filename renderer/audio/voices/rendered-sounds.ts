import { audioBuffer } from "../effects/nodes.ts";

interface RenderedSoundsOptions {
  readonly context: BaseAudioContext;
  readonly maxSamples: number;
  /** Hears of the first sound that could not be rendered. Nothing is rendered from then on. */
  readonly onFailure: (error: unknown) => void;
}

/** Renders each sound once, and keeps it while there is room: the oldest go first. */
export class RenderedSounds {
  readonly #options: RenderedSoundsOptions;
  readonly #buffers = new Map<string, AudioBuffer>();
  #samples = 0;
  #hasFailed = false;

  constructor(options: RenderedSoundsOptions) {
    this.#options = options;
  }

  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** Null for what can't be rendered. */
  get(name: string, render: (sampleRate: number) => Float32Array<ArrayBuffer>): AudioBuffer | null {
    const known = this.#buffers.get(name);
    if (known || this.#hasFailed) return known ?? null;
    const { context, onFailure } = this.#options;
    try {
      const buffer = audioBuffer(context, [render(context.sampleRate)]);
      this.#keep(name, buffer);
      return buffer;
    } catch (error) {
      this.#hasFailed = true;
      onFailure(error);
      return null;
    }
  }

  #keep(name: string, buffer: AudioBuffer): void {
    for (const [oldest, { length }] of this.#buffers) {
      if (this.#samples + buffer.length <= this.#options.maxSamples) break;
      this.#buffers.delete(oldest);
      this.#samples -= length;
    }
    this.#buffers.set(name, buffer);
    this.#samples += buffer.length;
  }
}
