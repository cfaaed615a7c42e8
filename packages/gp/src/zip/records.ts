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
