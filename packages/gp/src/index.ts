export { type GpArchive, readGpArchive, writeGpArchive } from "./archive/index.ts";
