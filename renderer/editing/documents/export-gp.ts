import { getIpcClient } from "@quavrelle/bridge";
import { type ConversionWarning, mergeByCode, type SongModel } from "@quavrelle/model";
import { type GuitarPro, loadGuitarPro } from "./guitar-pro.ts";
import { gpExportFilter, suggestGpFileName } from "./names.ts";

/** What a .gp export of the song would lose; empty when nothing. */
export async function previewGpExportWarnings(
  song: SongModel,
  seed: Uint8Array | null,
): Promise<readonly ConversionWarning[]> {
  const gp = await loadGuitarPro();
  const { archive, loss } = await exportArchive(gp, song, seed);
  const readBack = gp.archiveToModel(await gp.readGpArchive(await gp.writeGpArchive(archive)));
  return mergeByCode([...loss, ...gp.diffExportLoss(song, readBack.song)]);
}

/** The song as a .gp file. With the bytes it was opened from, what the program doesn't model survives. */
export async function encodeGpExport(song: SongModel, seed: Uint8Array | null): Promise<Uint8Array> {
  const gp = await loadGuitarPro();
  return gp.writeGpArchive((await exportArchive(gp, song, seed)).archive);
}

/** Writes the .gp file where the user chooses; null when they cancel. */
export async function exportGpViaDialog(song: SongModel, seed: Uint8Array | null): Promise<string | null> {
  const saved = await getIpcClient().dialog.saveFile({
    defaultName: suggestGpFileName(song.title),
    filters: [gpExportFilter()],
    bytes: await encodeGpExport(song, seed),
  });
  return saved?.path ?? null;
}

const exportArchive = async (gp: GuitarPro, song: SongModel, seed: Uint8Array | null) =>
  seed?.length ? gp.archiveFromModel(song, await gp.readGpArchive(seed)) : gp.archiveFromModelSeedless(song);
