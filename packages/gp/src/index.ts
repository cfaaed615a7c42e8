export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/index.ts";
export { archiveToModel } from "./import/index.ts";
