import { GpError } from "../errors.ts";

/*
 * A .gpx file is a small file system of sectors, "BCFS", mostly compressed as "BCFZ". It is only read.
 */

const KINDS: Readonly<Record<string, "bcfz" | "bcfs">> = { BCFZ: "bcfz", BCFS: "bcfs" };

/** Null for everything that is no .gpx file. */
export const gpxContainerKind = (bytes: Uint8Array): "bcfz" | "bcfs" | null => KINDS[magicOf(bytes)] ?? null;

/** The first four bytes as characters, or nothing when there are fewer. */
const magicOf = (bytes: Uint8Array): string =>
  bytes.length < 4 ? "" : String.fromCharCode(...bytes.subarray(0, 4));

/** The most bytes that anything in a .gpx file may unfold to: far more than a song has. */
const GPX_SIZE_LIMIT = 256 * 1024 * 1024;

const SECTOR_SIZE = 4096;

/** Where the fields of a file's first sector lie in it. */
const FILE_ENTRY = { type: 0, name: 4, nameLength: 127, size: 140, sectors: 148 } as const;
const FILE_TYPE = 2;

/** The files of a file system by name. Of two with one name the later one counts. */
export function readBcfsFiles(bytes: Uint8Array): ReadonlyMap<string, Uint8Array> {
  if (magicOf(bytes) !== "BCFS") {
    throw new GpxFormatError("the compressed content is no .gpx file system");
  }
  const image = bytes.subarray(4);
  const view = new DataView(image.buffer, image.byteOffset, image.byteLength);
  const readInt32 = (offset: number): number =>
    offset + 4 <= image.length ? view.getInt32(offset, true) : 0;
  const sectorCount = Math.ceil(image.length / SECTOR_SIZE);

  const files = new Map<string, Uint8Array>();
  let totalSize = 0;
  for (let sector = 0; sector < sectorCount; sector += 1) {
    const start = sector * SECTOR_SIZE;
    if (readInt32(start + FILE_ENTRY.type) !== FILE_TYPE) continue;
    const name = readName(image.subarray(start + FILE_ENTRY.name).subarray(0, FILE_ENTRY.nameLength));
    const size = readInt32(start + FILE_ENTRY.size);
    if (size < 0) throw new GpxFormatError(`the size is below 0: ${name}`);
    const sectors = readSectorList(start, readInt32);
    const stray = sectors.find((number) => number < 0 || number >= sectorCount);
    if (stray !== undefined) throw new GpxFormatError(`${name} names sector ${stray}, which is not there`);
    if (size > sectors.length * SECTOR_SIZE) {
      throw new GpxFormatError(`${name} has ${size} bytes in ${sectors.length} sectors`);
    }
    // Files may share sectors, so a small file system could otherwise name terabytes of them.
    totalSize += size;
    if (totalSize > GPX_SIZE_LIMIT) {
      throw new GpxFormatError(`the files in it are larger than ${GPX_SIZE_LIMIT} bytes together`);
    }
    files.set(name, joinSectors(image, sectors, size));
  }
  return files;
}

/** Real files have entries with names that are no text, so nothing here is refused. */
function readName(field: Uint8Array): string {
  const end = field.indexOf(0);
  return new TextDecoder("utf-8", { ignoreBOM: true }).decode(end < 0 ? field : field.subarray(0, end));
}

function readSectorList(start: number, readInt32: (offset: number) => number): number[] {
  const sectors: number[] = [];
  for (let offset = FILE_ENTRY.sectors; offset + 4 <= SECTOR_SIZE; offset += 4) {
    const sector = readInt32(start + offset);
    if (sector === 0) break;
    sectors.push(sector);
  }
  return sectors;
}

/** A sector cut short by the end of the image leaves zeros. */
function joinSectors(image: Uint8Array, sectors: readonly number[], size: number): Uint8Array {
  const content = new Uint8Array(size);
  for (let index = 0; index * SECTOR_SIZE < size; index += 1) {
    const from = sectors[index]! * SECTOR_SIZE;
    const length = Math.min(SECTOR_SIZE, size - index * SECTOR_SIZE);
    content.set(image.subarray(from, from + length), index * SECTOR_SIZE);
  }
  return content;
}

/**
 * The file system in a compressed container. A stream that merely ends early gives what came until then:
 * whether that is enough shows when the files are read.
 */
export function inflateBcfz(bytes: Uint8Array): Uint8Array {
  if (magicOf(bytes) !== "BCFZ") throw new GpxFormatError("this is no .gpx file");
  const reader = new BitReader(bytes, 8);
  const output = new ByteSink();
  while (reader.remainingBits > 0) {
    const isComplete = reader.readBit() === 1 ? copyBack(reader, output) : copyLiterals(reader, output);
    if (!isComplete) break;
  }
  return output.finish();
}

/** Repeats what lies some bytes back. False at the stream's end. */
function copyBack(reader: BitReader, output: ByteSink): boolean {
  if (reader.remainingBits < 4) return false;
  const wordSize = reader.readBits(4);
  if (reader.remainingBits < 2 * wordSize) return false;
  const distance = reader.readBitsReversed(wordSize);
  const length = reader.readBitsReversed(wordSize);
  if (distance > output.length) {
    throw new GpxFormatError(
      `a repetition begins before the start: ${distance} bytes back at ${output.length}`,
    );
  }
  output.repeat(distance, length);
  return true;
}

/** False at the stream's end. */
function copyLiterals(reader: BitReader, output: ByteSink): boolean {
  if (reader.remainingBits < 2) return false;
  const count = reader.readBitsReversed(2);
  if (reader.remainingBits < 8 * count) return false;
  for (let index = 0; index < count; index += 1) output.push(reader.readBits(8));
  return true;
}

/** The growing output of the decompressor, which repeats parts of it. */
class ByteSink {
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
        throw new GpxFormatError(`the file unfolds to more than ${GPX_SIZE_LIMIT} bytes`);
      }
      const grown = new Uint8Array(2 * this.#buffer.length);
      grown.set(this.#buffer);
      this.#buffer = grown;
    }
  }
}

/** Reads a byte string bit by bit, the highest bit of each byte first. Past the end there are zeros. */
class BitReader {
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

class GpxFormatError extends GpError {}
