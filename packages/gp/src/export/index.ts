import type { SongModel } from "@quavrelle/model";
import { type ArchiveExport, archiveFromModel } from "./archive.ts";
import { skeletonArchive } from "./skeleton.ts";

export { type ArchiveExport, archiveFromModel } from "./archive.ts";
export { type GpifDefect, gpifDefects } from "./checks.ts";
export { diffValues, type ValueChange } from "./diff.ts";
export { plainSpoken } from "./plain-spoken.ts";

/** Writes a song that came from no .gp file into an archive of its own. */
export const archiveFromModelSeedless = async (song: SongModel): Promise<ArchiveExport> =>
  archiveFromModel(song, skeletonArchive());
