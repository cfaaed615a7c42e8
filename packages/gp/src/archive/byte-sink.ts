import { GpError } from "../errors.ts";

export class GpxFormatError extends GpError {}

/** The most bytes that anything in a .gpx file may unfold to: far more than a song has. */
export const GPX_SIZE_LIMIT = 256 * 1024 * 1024;

/** The growing output of the decompressor, which reads back from it. */
export class ByteSink {
  #buffer = new Uint8Array(65536);
  #length = 0;

  get length(): number {
    return this.#length;
  }

  push(byte: number): void {
    if (this.#length === this.#buffer.length) this.#grow();
    this.#buffer[this.#length] = byte;
    this.#length += 1;
  }

  /** 0 where nothing was written yet. */
  at(index: number): number {
    return index < this.#length ? (this.#buffer[index] ?? 0) : 0;
  }

  finish(): Uint8Array {
    return this.#buffer.slice(0, this.#length);
  }

  #grow(): void {
    if (this.#length >= GPX_SIZE_LIMIT) {
      throw new GpxFormatError(`BCFZ の展開が上限 ${GPX_SIZE_LIMIT} バイトを超えた`);
    }
    const grown = new Uint8Array(2 * this.#length);
    grown.set(this.#buffer);
    this.#buffer = grown;
  }
}
