import { describeError } from "../errors.ts";
import {
  CENTRAL_SIGNATURE,
  CENTRAL_SIZE,
  crc32,
  DESCRIPTOR_SIGNATURE,
  END_SIGNATURE,
  END_SIZE,
  FLAG_DESCRIPTOR,
  FLAG_ENCRYPTED,
  inflateRaw,
  LOCAL_SIGNATURE,
  LOCAL_SIZE,
  METHOD_DEFLATE,
  METHOD_STORE,
  ZIP64_COUNT,
  ZIP64_SIZE,
  type ZipArchive,
  type ZipCentralRecord,
  type ZipEntry,
  ZipFormatError,
  type ZipLocalHeader,
} from "./records.ts";

/** What all entries together may hold: many of them can share the same few bytes. */
const MAX_ARCHIVE_SIZE = 256 * 1024 * 1024;

/** The same for an archive of this size. Only recordings are long, and they hardly shrink. */
const sizeLimitFor = (archiveSize: number): number =>
  Math.min(MAX_ARCHIVE_SIZE, 32 * 1024 * 1024 + 20 * archiveSize);

/** Each entry takes its time, however small it is. Scores with all that belongs to them have a few dozen. */
const MAX_ENTRIES = 2000;

/**
 * Reads an archive so that `writeZip` gives the same bytes back. Fails with `ZipFormatError`, before it unpacks anything
 * when an entry is larger than `limits` has for its name.
 */
export async function readZipArchive(
  bytes: Uint8Array,
  limits: ReadonlyMap<string, number> = new Map(),
): Promise<ZipArchive> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndOfCentralDirectory(view);
  const entryCount = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  if (entryCount === ZIP64_COUNT || at === ZIP64_SIZE) {
    throw new ZipFormatError("ZIP64 archives aren't supported");
  }

  if (entryCount > MAX_ENTRIES) throw new ZipFormatError(`the archive has ${entryCount} entries`);

  const records: DirectoryRecord[] = [];
  while (records.length < entryCount) {
    const record = readCentralRecord(bytes, view, at, records.length);
    records.push(record);
    at = record.next;
  }
  verifySizes(records, sizeLimitFor(bytes.length), limits);

  const entries: ZipEntry[] = [];
  for (const record of records) entries.push(await readEntry(bytes, view, record));
  return {
    entries,
    diskNumber: view.getUint16(end + 4, true),
    centralDirectoryDisk: view.getUint16(end + 6, true),
    comment: bytes.slice(end + END_SIZE, end + END_SIZE + view.getUint16(end + 20, true)),
  };
}

export const readZip = async (bytes: Uint8Array): Promise<readonly ZipEntry[]> =>
  (await readZipArchive(bytes)).entries;

function findEndOfCentralDirectory(view: DataView): number {
  for (let at = view.byteLength - END_SIZE; at >= 0; at -= 1) {
    if (view.getUint32(at, true) === END_SIGNATURE) return at;
  }
  throw new ZipFormatError("this is no zip archive");
}

interface DirectoryRecord {
  readonly name: string;
  readonly central: ZipCentralRecord;
  readonly localOffset: number;
  /** Where the next record begins. */
  readonly next: number;
}

function readCentralRecord(bytes: Uint8Array, view: DataView, at: number, index: number): DirectoryRecord {
  if (at + CENTRAL_SIZE > bytes.length || view.getUint32(at, true) !== CENTRAL_SIGNATURE) {
    throw new ZipFormatError(`entry ${index} is missing from the directory`);
  }
  const extraAt = at + CENTRAL_SIZE + view.getUint16(at + 28, true);
  const commentAt = extraAt + view.getUint16(at + 30, true);
  const next = commentAt + view.getUint16(at + 32, true);
  if (next > bytes.length) {
    throw new ZipFormatError(`entry ${index} of the directory ends past the archive`);
  }
  const central: ZipCentralRecord = {
    versionMadeBy: view.getUint16(at + 4, true),
    ...readSharedFields(view, at + 6),
    diskStart: view.getUint16(at + 34, true),
    internalAttributes: view.getUint16(at + 36, true),
    externalAttributes: view.getUint32(at + 38, true),
    nameBytes: bytes.slice(at + CENTRAL_SIZE, extraAt),
    extra: bytes.slice(extraAt, commentAt),
    comment: bytes.slice(commentAt, next),
  };
  const name = new TextDecoder("utf-8", { ignoreBOM: true }).decode(central.nameBytes);
  if (central.flags & FLAG_ENCRYPTED) throw new ZipFormatError(`${name} is encrypted`);
  if (central.compressedSize === ZIP64_SIZE || central.uncompressedSize === ZIP64_SIZE) {
    throw new ZipFormatError(`${name} has a ZIP64 size`);
  }
  return { name, central, localOffset: view.getUint32(at + 42, true), next };
}

function verifySizes(
  records: readonly DirectoryRecord[],
  totalLimit: number,
  limits: ReadonlyMap<string, number>,
): void {
  let total = 0;
  for (const { name, central } of records) {
    const size = Math.max(central.compressedSize, central.uncompressedSize);
    const limit = limits.get(name) ?? totalLimit;
    if (size > limit) throw new ZipFormatError(`${name} is larger than ${limit} bytes`);
    total += size;
  }
  if (total > totalLimit) throw new ZipFormatError(`the archive holds more than ${totalLimit} bytes`);
}

/** From the version needed to the uncompressed size, both kinds of headers are alike. */
const readSharedFields = (view: DataView, at: number) => ({
  versionNeeded: view.getUint16(at, true),
  flags: view.getUint16(at + 2, true),
  method: view.getUint16(at + 4, true),
  dosTime: view.getUint16(at + 6, true),
  dosDate: view.getUint16(at + 8, true),
  crc: view.getUint32(at + 10, true),
  compressedSize: view.getUint32(at + 14, true),
  uncompressedSize: view.getUint32(at + 18, true),
});

async function readEntry(
  bytes: Uint8Array,
  view: DataView,
  { name, central, localOffset }: DirectoryRecord,
): Promise<ZipEntry> {
  const { local, dataAt } = readLocalHeader(bytes, view, localOffset, name);
  const dataEnd = dataAt + central.compressedSize;
  if (dataEnd > bytes.length) throw new ZipFormatError(`the data of ${name} ends past the archive`);
  const compressed = bytes.slice(dataAt, dataEnd);
  const data = await decompress(compressed, central, name);
  verifyEntry(data, central, name);
  const dataDescriptor = sliceDataDescriptor(bytes, view, central, dataEnd);
  return {
    name,
    isDirectory: name.endsWith("/"),
    data,
    preserved: { central, local, compressed, dataDescriptor },
  };
}

function readLocalHeader(
  bytes: Uint8Array,
  view: DataView,
  at: number,
  name: string,
): { local: ZipLocalHeader; dataAt: number } {
  if (at + LOCAL_SIZE > bytes.length || view.getUint32(at, true) !== LOCAL_SIGNATURE) {
    throw new ZipFormatError(`the header of ${name} is missing`);
  }
  const extraAt = at + LOCAL_SIZE + view.getUint16(at + 26, true);
  const dataAt = extraAt + view.getUint16(at + 28, true);
  const local: ZipLocalHeader = {
    ...readSharedFields(view, at + 4),
    nameBytes: bytes.slice(at + LOCAL_SIZE, extraAt),
    extra: bytes.slice(extraAt, dataAt),
  };
  return { local, dataAt };
}

async function decompress(compressed: Uint8Array, central: ZipCentralRecord, name: string) {
  if (central.method === METHOD_STORE) return compressed;
  if (central.method !== METHOD_DEFLATE) {
    throw new ZipFormatError(`${name} is compressed by the unknown method ${central.method}`);
  }
  try {
    return await inflateRaw(compressed, central.uncompressedSize);
  } catch (error) {
    throw new ZipFormatError(`${name} can't be unpacked: ${describeError(error)}`);
  }
}

function verifyEntry(data: Uint8Array, { uncompressedSize, crc }: ZipCentralRecord, name: string): void {
  if (data.length !== uncompressedSize) {
    throw new ZipFormatError(`${name} has ${data.length} bytes in place of ${uncompressedSize}`);
  }
  const actual = crc32(data);
  if (actual !== crc) {
    throw new ZipFormatError(
      `${name} has the checksum ${actual.toString(16)} in place of ${crc.toString(16)}`,
    );
  }
}

/** The descriptor's own signature is optional, and told from a checksum by the checksum that follows it. */
function sliceDataDescriptor(
  bytes: Uint8Array,
  view: DataView,
  { flags, crc }: ZipCentralRecord,
  at: number,
): Uint8Array {
  if (!(flags & FLAG_DESCRIPTOR)) return new Uint8Array();
  const hasSignature =
    at + 16 <= bytes.length &&
    view.getUint32(at, true) === DESCRIPTOR_SIGNATURE &&
    view.getUint32(at + 4, true) === crc;
  const end = at + (hasSignature ? 16 : 12);
  if (end > bytes.length) throw new ZipFormatError("a data descriptor ends past the archive");
  return bytes.slice(at, end);
}
