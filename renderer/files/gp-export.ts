import { archiveFromModel, archiveFromModelSeedless, readGpArchive, writeGpArchive } from "@quavrelle/gp";
import type { ConversionWarning, SongModel } from "@quavrelle/model";

export interface GpExport {
  readonly bytes: Uint8Array;
  /** What the file can't hold of the song; empty when nothing. */
  readonly loss: readonly ConversionWarning[];
}

/** The song as a .gp file. With the bytes it was opened from, what the program doesn't model survives. */
export async function gpExport(song: SongModel, seed: Uint8Array | null): Promise<GpExport> {
  const { archive, loss } = seed?.length
    ? archiveFromModel(song, await readGpArchive(seed))
    : await archiveFromModelSeedless(song);
  return { bytes: await writeGpArchive(archive), loss };
}
