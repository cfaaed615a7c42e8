export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/archive.ts";
export { archiveFromModel } from "./export/archive.ts";
export { archiveFromModelSeedless } from "./export/skeleton.ts";
export { archiveToModel } from "./import/song.ts";
export { WARNING_DISPOSITIONS, type WarningDisposition, warningDisposition } from "./warnings.ts";
