import { GpError } from "../errors.ts";

/** A zip archive that can be written back with the very bytes of every entry that nobody replaced. */
export interface ZipArchive {
  /** In the order of the central directory. */
  readonly entries: readonly ZipEntry[];
  readonly diskNumber: number;
  readonly centralDirectoryDisk: number;
  readonly comment: Uint8Array;
}

export interface ZipEntry {
  readonly name: string;
  readonly isDirectory: boolean;
  /** The content, uncompressed. */
  readonly data: Uint8Array;
  /** How it stood in the file it was read from: written in place of `data`. Null when new or replaced. */
  readonly preserved: PreservedZipEntry | null;
}

export interface PreservedZipEntry {
  readonly central: ZipCentralRecord;
  readonly local: ZipLocalHeader;
  readonly compressed: Uint8Array;
  /** The 12 or 16 bytes that followed the data, or none. */
  readonly dataDescriptor: Uint8Array;
}

/** What the header in front of an entry's data says. It may differ from the central directory. */
export interface ZipLocalHeader {
  readonly versionNeeded: number;
  readonly flags: number;
  readonly method: number;
  readonly dosTime: number;
  readonly dosDate: number;
  readonly crc: number;
  readonly compressedSize: number;
  readonly uncompressedSize: number;
  readonly nameBytes: Uint8Array;
  readonly extra: Uint8Array;
}

/** An entry's record in the central directory, without its offset: the writer computes that. */
export interface ZipCentralRecord extends ZipLocalHeader {
  readonly versionMadeBy: number;
  readonly diskStart: number;
  readonly internalAttributes: number;
  readonly externalAttributes: number;
  readonly comment: Uint8Array;
}

export class ZipFormatError extends GpError {}

export const LOCAL_SIGNATURE = 0x04034b50;
export const CENTRAL_SIGNATURE = 0x02014b50;
export const END_SIGNATURE = 0x06054b50;
export const DESCRIPTOR_SIGNATURE = 0x08074b50;

export const LOCAL_SIZE = 30;
export const CENTRAL_SIZE = 46;
export const END_SIZE = 22;

export const METHOD_STORE = 0;
export const METHOD_DEFLATE = 8;

export const FLAG_ENCRYPTED = 1 << 0;
export const FLAG_DESCRIPTOR = 1 << 3;
export const FLAG_UTF8 = 1 << 11;

/** In a 16-bit or a 32-bit field: "look in the ZIP64 record". */
export const ZIP64_COUNT = 0xffff;
export const ZIP64_SIZE = 0xffffffff;

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit += 1) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
  return crc;
});

/** The checksum that zip archives keep of every entry's content. */
export function crc32(bytes: Uint8Array): number {
  let crc = -1;
  // Counted, it takes a third of the time: recordings are long.
  for (let at = 0; at < bytes.length; at += 1) crc = (crc >>> 8) ^ TABLE[(crc ^ bytes[at]!) & 0xff]!;
  return ~crc >>> 0;
}

/** Raw deflate, as it stands in zip archives: no zlib or gzip header around it. */
export const deflateRaw = (bytes: Uint8Array): Promise<Uint8Array> =>
  readThrough(new CompressionStream("deflate-raw"), bytes, Number.POSITIVE_INFINITY);

/**
 * The bytes that were deflated. Stops reading as soon as there are more than `limit` of them, so the result
 * is then longer than the limit, but never much: a few bytes can inflate to gigabytes.
 */
export const inflateRaw = (bytes: Uint8Array, limit: number): Promise<Uint8Array> =>
  readThrough(new DecompressionStream("deflate-raw"), bytes, limit);

async function readThrough(
  transform: CompressionStream | DecompressionStream,
  bytes: Uint8Array,
  limit: number,
): Promise<Uint8Array> {
  const reader = new Blob([bytes as Uint8Array<ArrayBuffer>]).stream().pipeThrough(transform).getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  while (length <= limit) {
    const { done, value } = await reader.read();
    if (done) return joinBytes(chunks);
    chunks.push(value);
    length += value.length;
  }
  await reader.cancel();
  return joinBytes(chunks);
}

export function joinBytes(chunks: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0));
  let at = 0;
  for (const chunk of chunks) {
    joined.set(chunk, at);
    at += chunk.length;
  }
  return joined;
}
