export { readGpArchive, writeGpArchive } from "./archive/archive.ts";
export { archiveFromModel, isVersionOf } from "./export/archive.ts";
export { archiveFromModelSeedless } from "./export/skeleton.ts";
export { archiveToModel } from "./import/song.ts";
// All that an import may warn of, for tools beside the program.
export { WARNING_DISPOSITIONS, warningDisposition } from "./warnings.ts";
