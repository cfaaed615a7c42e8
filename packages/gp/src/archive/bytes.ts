import type { GpError } from "../errors.ts";

/** Reads the big-endian fields of a side entry, one after another. The labels name them in error messages. */
export class ByteReader {
  readonly #bytes: Uint8Array;
  readonly #view: DataView;
  readonly #Failure: Failure;
  #offset = 0;

  constructor(bytes: Uint8Array, Failure: Failure) {
    this.#bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.#Failure = Failure;
    if (bytes.length > MAX_ENTRY_SIZE) this.fail(`the entry is larger than ${MAX_ENTRY_SIZE} bytes`);
  }

  /** Where the next field begins. */
  get offset(): number {
    return this.#offset;
  }

  byte(label: string): number {
    return this.#view.getUint8(this.#take(1, label));
  }

  int16(label: string): number {
    return this.#view.getInt16(this.#take(2, label));
  }

  int32(label: string): number {
    return this.#view.getInt32(this.#take(4, label));
  }

  float32(label: string): number {
    return this.#view.getFloat32(this.#take(4, label));
  }

  bytes(count: number, label: string): Uint8Array {
    const start = this.#take(count, label);
    return this.#bytes.subarray(start, start + count);
  }

  /** Fails when something is left behind what came last. */
  end(last: string): void {
    const left = this.#bytes.length - this.#offset;
    if (left > 0) this.fail(`${left} bytes are left after ${last}`);
  }

  fail(message: string): never {
    throw new this.#Failure(message);
  }

  #take(count: number, label: string): number {
    const start = this.#offset;
    if (start + count > this.#bytes.length) this.fail(`${label} lies past the end (offset ${start})`);
    this.#offset += count;
    return start;
  }
}

/** Joins big-endian fields to the bytes of a side entry. Values must fit: the encoders check them. */
export class ByteWriter {
  readonly #bytes: number[] = [];
  readonly #field = new DataView(new ArrayBuffer(4));

  byte(value: number): void {
    this.#bytes.push(value & 0xff);
  }

  int16(value: number): void {
    this.#field.setInt16(0, value);
    this.#push(2);
  }

  int32(value: number): void {
    this.#field.setInt32(0, value);
    this.#push(4);
  }

  float32(value: number): void {
    this.#field.setFloat32(0, value);
    this.#push(4);
  }

  bytes(values: Iterable<number>): void {
    for (const value of values) this.byte(value);
  }

  finish(): Uint8Array {
    return Uint8Array.from(this.#bytes);
  }

  #push(count: number): void {
    for (let index = 0; index < count; index += 1) this.#bytes.push(this.#field.getUint8(index));
  }
}

/** The error class of the entry that is being read or written. */
type Failure = new (message: string) => GpError;

/** Fifty times the largest entries. What they say takes many times their size in memory. */
const MAX_ENTRY_SIZE = 1024 * 1024;
