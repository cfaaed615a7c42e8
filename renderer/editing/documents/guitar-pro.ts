import type { ConversionWarning, SongModel } from "@quavrelle/model";

/** A Guitar Pro file taken apart. Only the reader knows what else is in it. */
export interface GpArchive {
  readonly format: "gp" | "gpx";
}

interface GpExport {
  readonly archive: GpArchive;
  /** What the file can't hold. */
  readonly loss: readonly ConversionWarning[];
}

/** The reader and writer of Guitar Pro files. Each function fails with a message for the user. */
export interface GuitarPro {
  readGpArchive(bytes: Uint8Array): Promise<GpArchive>;
  archiveToModel(archive: GpArchive): {
    readonly song: SongModel;
    readonly warnings: readonly ConversionWarning[];
  };
  /** Edits the seed to hold the song, and so keeps what the song doesn't model. */
  archiveFromModel(song: SongModel, seed: GpArchive): GpExport;
  archiveFromModelSeedless(song: SongModel): Promise<GpExport>;
  /** Writes the .gp form; fails for an archive that was read from a .gpx file. */
  writeGpArchive(archive: GpArchive): Promise<Uint8Array>;
  /** What is missing in the song read back from its own export. */
  diffExportLoss(song: SongModel, readBack: SongModel): readonly ConversionWarning[];
}

let load = (): Promise<GuitarPro> => Promise.reject(new Error("The Guitar Pro reader is not connected"));

/** Tells how to load the reader and writer. The application does it once; they are loaded when first needed. */
export function connectGuitarPro(loader: () => Promise<GuitarPro>): void {
  load = loader;
}

export const loadGuitarPro = (): Promise<GuitarPro> => load();
