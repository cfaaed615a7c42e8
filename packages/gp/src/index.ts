export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/archive.ts";
export {
  type ArchiveExport,
  archiveFromModel,
  diffValues,
  plainSpoken,
  type ValueChange,
} from "./export/archive.ts";
export { type GpifDefect, gpifDefects } from "./export/checks.ts";
export { archiveFromModelSeedless } from "./export/skeleton.ts";
export { archiveToModel } from "./import/song.ts";
export { WARNING_DISPOSITIONS, type WarningDisposition, warningDisposition } from "./warnings.ts";
