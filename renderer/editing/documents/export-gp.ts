import { getIpcClient } from "@quavrelle/bridge";
import { type ConversionWarning, mergeByCode, type SongModel } from "@quavrelle/model";
import { loadGuitarPro } from "./guitar-pro.ts";
import { gpExportFilter, suggestGpFileName } from "./names.ts";

/** What a .gp export of the song would lose; empty when nothing. */
export async function previewGpExportWarnings(
  song: SongModel,
  seed: Uint8Array | null,
): Promise<readonly ConversionWarning[]> {
  const gp = await loadGuitarPro();
  const { bytes, loss } = await exported(song, seed);
  const readBack = gp.archiveToModel(await gp.readGpArchive(bytes));
  return mergeByCode([...loss, ...gp.diffExportLoss(song, readBack.song)]);
}

/** The song as a .gp file. With the bytes it was opened from, what the program doesn't model survives. */
export const encodeGpExport = async (song: SongModel, seed: Uint8Array | null): Promise<Uint8Array> =>
  (await exported(song, seed)).bytes;

/** Writes the .gp file where the user chooses; null when they cancel. */
export async function exportGpViaDialog(song: SongModel, seed: Uint8Array | null): Promise<string | null> {
  const saved = await getIpcClient().dialog.saveFile({
    defaultName: suggestGpFileName(song.title),
    filters: [gpExportFilter()],
    bytes: await encodeGpExport(song, seed),
  });
  return saved?.path ?? null;
}

interface Exported {
  readonly song: SongModel;
  readonly seed: Uint8Array | null;
  readonly bytes: Uint8Array;
  readonly loss: readonly ConversionWarning[];
}

/** The file of which the user was told what it loses: writing it then takes no second export. */
let last: Exported | null = null;

async function exported(song: SongModel, seed: Uint8Array | null): Promise<Exported> {
  if (last?.song === song && last.seed === seed) return last;
  const gp = await loadGuitarPro();
  const { archive, loss } = seed?.length
    ? gp.archiveFromModel(song, await gp.readGpArchive(seed))
    : await gp.archiveFromModelSeedless(song);
  last = { song, seed, bytes: await gp.writeGpArchive(archive), loss };
  return last;
}
