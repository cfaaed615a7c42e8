import {
  CENTRAL_SIGNATURE,
  CENTRAL_SIZE,
  crc32,
  deflateRaw,
  END_SIGNATURE,
  END_SIZE,
  FLAG_UTF8,
  joinBytes,
  LOCAL_SIGNATURE,
  LOCAL_SIZE,
  METHOD_DEFLATE,
  METHOD_STORE,
  type PreservedZipEntry,
  ZIP64_COUNT,
  ZIP64_SIZE,
  type ZipArchive,
  type ZipCentralRecord,
  type ZipEntry,
  ZipFormatError,
  type ZipLocalHeader,
} from "./records.ts";

const VERSION_2_0 = 20;
const NOTHING = new Uint8Array();

/** The same entry with other content. It loses its time stamp, attributes and extra field. */
export const replaceZipEntryData = (entry: ZipEntry, data: Uint8Array): ZipEntry => ({
  name: entry.name,
  isDirectory: entry.isDirectory,
  data,
  preserved: null,
});

/** The archive's bytes. Entries that were read and not replaced keep theirs; only offsets move. */
export async function writeZip(archive: ZipArchive): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  const append = (chunk: Uint8Array) => {
    chunks.push(chunk);
    length += chunk.length;
  };

  const directory: Uint8Array[] = [];
  for (const entry of archive.entries) {
    const prepared = entry.preserved ?? (await prepareNewEntry(entry));
    verifyPreparedEntry(prepared, entry.name);
    directory.push(buildCentralRecord(prepared.central, length));
    append(buildLocalHeader(prepared.local));
    append(prepared.compressed);
    append(prepared.dataDescriptor);
  }
  const directoryOffset = length;
  directory.forEach(append);
  if (directory.length >= ZIP64_COUNT || length >= ZIP64_SIZE) {
    throw new ZipFormatError("the archive is too large for the zip format");
  }
  append(buildEndOfCentralDirectory(archive, directoryOffset, length - directoryOffset));
  return joinBytes(chunks);
}

async function prepareNewEntry({ name, data }: ZipEntry): Promise<PreservedZipEntry> {
  const isEmpty = data.length === 0;
  const compressed = isEmpty ? NOTHING : await deflateRaw(data);
  const local: ZipLocalHeader = {
    versionNeeded: VERSION_2_0,
    flags: FLAG_UTF8,
    method: isEmpty ? METHOD_STORE : METHOD_DEFLATE,
    dosTime: 0,
    dosDate: 0,
    crc: crc32(data),
    compressedSize: compressed.length,
    uncompressedSize: data.length,
    nameBytes: new TextEncoder().encode(name),
    extra: NOTHING,
  };
  const central: ZipCentralRecord = {
    ...local,
    versionMadeBy: VERSION_2_0,
    diskStart: 0,
    internalAttributes: 0,
    externalAttributes: 0,
    comment: NOTHING,
  };
  return { central, local, compressed, dataDescriptor: NOTHING };
}

function verifyPreparedEntry({ central, compressed }: PreservedZipEntry, name: string): void {
  if (central.compressedSize !== compressed.length) {
    throw new ZipFormatError(
      `${name} has ${compressed.length} compressed bytes and says ${central.compressedSize}`,
    );
  }
}

function buildLocalHeader(local: ZipLocalHeader): Uint8Array {
  const { bytes, view } = header(LOCAL_SIZE, LOCAL_SIGNATURE);
  putSharedFields(view, 4, local);
  return joinBytes([bytes, local.nameBytes, local.extra]);
}

function buildCentralRecord(central: ZipCentralRecord, localOffset: number): Uint8Array {
  const { bytes, view } = header(CENTRAL_SIZE, CENTRAL_SIGNATURE);
  view.setUint16(4, central.versionMadeBy, true);
  putSharedFields(view, 6, central);
  view.setUint16(32, central.comment.length, true);
  view.setUint16(34, central.diskStart, true);
  view.setUint16(36, central.internalAttributes, true);
  view.setUint32(38, central.externalAttributes, true);
  view.setUint32(42, localOffset, true);
  return joinBytes([bytes, central.nameBytes, central.extra, central.comment]);
}

function buildEndOfCentralDirectory(archive: ZipArchive, offset: number, size: number): Uint8Array {
  const { bytes, view } = header(END_SIZE, END_SIGNATURE);
  view.setUint16(4, archive.diskNumber, true);
  view.setUint16(6, archive.centralDirectoryDisk, true);
  view.setUint16(8, archive.entries.length, true);
  view.setUint16(10, archive.entries.length, true);
  view.setUint32(12, size, true);
  view.setUint32(16, offset, true);
  view.setUint16(20, archive.comment.length, true);
  return joinBytes([bytes, archive.comment]);
}

function header(size: number, signature: number) {
  const bytes = new Uint8Array(size);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, signature, true);
  return { bytes, view };
}

/** From the version needed to the length of the extra field, both kinds of headers are alike. */
function putSharedFields(view: DataView, at: number, fields: ZipLocalHeader): void {
  view.setUint16(at, fields.versionNeeded, true);
  view.setUint16(at + 2, fields.flags, true);
  view.setUint16(at + 4, fields.method, true);
  view.setUint16(at + 6, fields.dosTime, true);
  view.setUint16(at + 8, fields.dosDate, true);
  view.setUint32(at + 10, fields.crc, true);
  view.setUint32(at + 14, fields.compressedSize, true);
  view.setUint32(at + 18, fields.uncompressedSize, true);
  view.setUint16(at + 22, fields.nameBytes.length, true);
  view.setUint16(at + 24, fields.extra.length, true);
}
