/** Reads a byte string bit by bit, the highest bit of each byte first. Past the end there are zeros. */
export class BitReader {
  readonly bytes: Uint8Array;
  bitPosition: number;

  constructor(bytes: Uint8Array, startByte: number) {
    this.bytes = bytes;
    this.bitPosition = 8 * startByte;
  }

  get remainingBits(): number {
    return 8 * this.bytes.length - this.bitPosition;
  }

  readBit(): number {
    const byte = this.bytes[this.bitPosition >> 3] ?? 0;
    const bit = (byte >> (7 - (this.bitPosition & 7))) & 1;
    this.bitPosition += 1;
    return bit;
  }

  /** Up to 31 bits, the first read the highest. */
  readBits(count: number): number {
    let value = 0;
    for (let index = 0; index < count; index += 1) value = (value << 1) | this.readBit();
    return value;
  }

  /** Up to 31 bits, the first read the lowest. */
  readBitsReversed(count: number): number {
    let value = 0;
    for (let index = 0; index < count; index += 1) value |= this.readBit() << index;
    return value;
  }
}
