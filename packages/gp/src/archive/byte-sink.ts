import { GpError } from "../errors.ts";

export class GpxFormatError extends GpError {}

/** The most bytes that anything in a .gpx file may unfold to: far more than a song has. */
export const GPX_SIZE_LIMIT = 256 * 1024 * 1024;

/** The growing output of the decompressor, which repeats parts of it. */
export class ByteSink {
  #buffer = new Uint8Array(65536);
  #length = 0;

  get length(): number {
    return this.#length;
  }

  push(byte: number): void {
    this.#reserve(1);
    this.#buffer[this.#length] = byte;
    this.#length += 1;
  }

  /** Appends bytes from so far back, over and over when there are fewer. From nowhere back it is zeros. */
  repeat(distance: number, count: number): void {
    this.#reserve(count);
    const from = this.#length - distance;
    const end = this.#length + count;
    while (distance > 0 && this.#length < end) {
      const size = Math.min(this.#length - from, end - this.#length);
      this.#buffer.copyWithin(this.#length, from, from + size);
      this.#length += size;
    }
    this.#length = end;
  }

  finish(): Uint8Array {
    return this.#buffer.slice(0, this.#length);
  }

  #reserve(count: number): void {
    while (this.#length + count > this.#buffer.length) {
      if (this.#buffer.length >= GPX_SIZE_LIMIT) {
        throw new GpxFormatError(`BCFZ の展開が上限 ${GPX_SIZE_LIMIT} バイトを超えた`);
      }
      const grown = new Uint8Array(2 * this.#buffer.length);
      grown.set(this.#buffer);
      this.#buffer = grown;
    }
  }
}
