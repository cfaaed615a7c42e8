export { readZip, readZipArchive } from "./read.ts";
export { type ZipArchive, type ZipEntry, ZipFormatError } from "./records.ts";
export { replaceZipEntryData, writeZip } from "./write.ts";
