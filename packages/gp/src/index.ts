export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/index.ts";
export * from "./export/index.ts";
export { archiveToModel } from "./import/index.ts";
export { WARNING_DISPOSITIONS, type WarningDisposition, warningDisposition } from "./warnings.ts";
