export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/index.ts";
export * from "./export/index.ts";
export { archiveToModel } from "./import/index.ts";
