import { type FileFilter, getIpcClient } from "@quavrelle/bridge";
import type { ConversionWarning, SongModel } from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";
import { audioRenderRequest, heardSong } from "../sound/index.ts";
import { beforeDialog, clearError, openDialog, reportFailure, windowStore } from "../state/index.ts";
import { flushAutosave } from "./autosave.ts";
import {
  gpExportFilter,
  midiExportFilter,
  safeBaseName,
  suggestGpFileName,
  wavExportFilter,
} from "./documents.ts";
import type { GpExport } from "./gp-export.ts";
import type { GpAnswer, GpTasks, GpWorkerMessage } from "./gp-worker.ts";

/*
 * Exports: each asks for a place once the file is made. What the window reports of them stands in the window store.
 */

/**
 * Exports a .gp file, after a question when it can't hold everything. What that is takes a while to find out: the song is
 * the one that was open when the user asked.
 */
export async function exportGp(): Promise<void> {
  clearError();
  const { gpSeed } = scoreStore.getState();
  const song = heardSong();
  const write = (told: readonly ConversionWarning[]) => writeGp(song, gpSeed, told);
  try {
    const warnings = await beforeDialog(previewGpExportWarnings(song, gpSeed));
    if (warnings.length > 0) openDialog("exportGp", { warnings, onConfirm: () => void write(warnings) });
    else await write([]);
  } catch (error) {
    reportFailure("[export] gp export preflight failed:", "app.error.exportGpFailed", error);
  }
}

async function writeGp(
  song: SongModel,
  gpSeed: Uint8Array | null,
  told: readonly ConversionWarning[],
): Promise<void> {
  try {
    const path = await exportGpViaDialog(song, gpSeed, told);
    if (path) console.info("[export] exported gp to", path);
  } catch (error) {
    reportFailure("[export] gp export failed:", "app.error.exportGpFailed", error);
  }
}

/**
 * Writes the .gp file where the user chooses; null when they cancel. An older version of the song that stands there is
 * written over. They are asked again when that loses something else than they were told.
 */
async function exportGpViaDialog(
  song: SongModel,
  gpSeed: Uint8Array | null,
  told: readonly ConversionWarning[],
): Promise<string | null> {
  const { dialog, file } = getIpcClient();
  const place = { defaultName: suggestGpFileName(song.title), filters: [gpExportFilter()] };
  const chosen = await beforeDialog(dialog.saveFile(place));
  if (!chosen) return null;
  const { path } = chosen;
  const { bytes, loss } = await exported(song, gpSeed ?? (await gpVersionAt(path, song)));
  const isTold = loss.every(({ code }) => told.some((warning) => warning.code === code));
  if (!isTold) await confirmed(loss);
  return (await file.write({ path, bytes }))?.path ?? null;
}

/** Settles when the user wants the file nevertheless, and otherwise never. */
const confirmed = (warnings: readonly ConversionWarning[]) =>
  new Promise<void>((resolve) => openDialog("exportGp", { warnings, onConfirm: resolve }));

export async function exportMidi(): Promise<void> {
  clearError();
  const { model } = scoreStore.getState();
  try {
    const { encodeMidiExport } = await beforeDialog(import("@quavrelle/sequence/midi"));
    const path = await saveExport(
      `${safeBaseName(model.title)}.mid`,
      midiExportFilter(),
      encodeMidiExport(model),
    );
    if (path) console.info("[export] exported midi to", path);
  } catch (error) {
    reportFailure("[export] midi export failed:", "app.error.exportMidiFailed", error);
  }
}

/** Renders the song to a WAV file. Only one such export runs at a time. */
export async function exportAudio(): Promise<void> {
  const { isRenderingAudio, renderAudioWav } = await beforeDialog(import("../sound/render/render-song.ts"));
  if (windowStore.getState().exportProgress !== null || isRenderingAudio()) return;
  clearError();
  windowStore.setState({ exportProgress: 0, isExportCancelled: false });
  const request = audioRenderRequest();
  // It takes much memory, and the system may end the page for that.
  await flushAutosave();
  try {
    const bytes = await renderAudioWav(request, {
      onProgress: (exportProgress) => windowStore.setState({ exportProgress }),
      isCancelled: () => windowStore.getState().isExportCancelled,
    });
    const path = bytes && (await saveLongExport(`${safeBaseName(request.song.title)}.wav`, bytes));
    if (path) console.info("[export] exported audio to", path);
  } catch (error) {
    reportFailure("[export] audio export failed:", "app.error.exportAudioFailed", error);
  } finally {
    windowStore.setState({ exportProgress: null });
  }
}

/** The export ends as soon as its renderer notices. */
export const cancelAudioExport = (): void => windowStore.setState({ isExportCancelled: true });

/** As `saveExport`, for bytes that take seconds to leave the window: the user is asked before. */
async function saveLongExport(defaultName: string, bytes: Uint8Array): Promise<string | null> {
  const { dialog, file } = getIpcClient();
  const chosen = await dialog.saveFile({ defaultName, filters: [wavExportFilter()] });
  return (chosen && (await file.write({ path: chosen.path, bytes })))?.path ?? null;
}

/** Writes the file where the user chooses; null when they cancel. */
async function saveExport(
  defaultName: string,
  filter: FileFilter,
  bytes: Uint8Array,
): Promise<string | null> {
  const saved = await getIpcClient().dialog.saveFile({ defaultName, filters: [filter], bytes });
  return saved?.path ?? null;
}

/*
 * Guitar Pro
 */

/** What a .gp export of the song would lose; empty when nothing. */
export const previewGpExportWarnings = async (
  song: SongModel,
  seed: Uint8Array | null,
): Promise<readonly ConversionWarning[]> => (await exported(song, seed)).loss;

/**
 * The .gp file at the path, if it has the same song, perhaps in another state: written over it, the song keeps what only
 * that file holds. Null without one.
 */
export async function gpVersionAt(path: string, song: SongModel): Promise<Uint8Array | null> {
  try {
    const { bytes } = await getIpcClient().file.read({ path });
    return (await askWorker("isVersion", song, bytes)) ? bytes : null;
  } catch {
    return null;
  }
}

/** The song as a .gp file. With the bytes it was opened from, what the program doesn't model survives. */
export const encodeGpExport = async (song: SongModel, seed: Uint8Array | null): Promise<Uint8Array> =>
  (await exported(song, seed)).bytes;

/** The file of which the user was told what it loses: writing it then takes no second export. */
let last: { song: SongModel; seed: Uint8Array | null; result: Promise<GpExport> } | null = null;

function exported(song: SongModel, seed: Uint8Array | null): Promise<GpExport> {
  if (last?.song === song && last.seed === seed) return last.result;
  const result = askWorker("export", song, seed);
  last = { song, seed, result };
  result.catch(() => {
    if (last?.result === result) last = null;
  });
  return result;
}

/** Does one of the worker's tasks for the song and a .gp file. The page goes on meanwhile: a long song takes seconds. */
async function askWorker<Name extends keyof GpTasks>(
  task: Name,
  song: SongModel,
  file: Uint8Array | null,
): Promise<GpTasks[Name]> {
  const worker = new Worker(new URL("./gp-worker.ts", import.meta.url), { type: "module" });
  const answered = new Promise<GpAnswer<Name>>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message || "the worker for .gp files did not start"));
  });
  try {
    const [answer] = await Promise.all([answered, handOver(task, song, file, worker)]);
    if ("error" in answer) throw answer.error;
    return answer.result;
  } finally {
    worker.terminate();
  }
}

/** Gives the worker track after track. Between two of them the page does what waits. */
async function handOver(
  task: keyof GpTasks,
  { tracks, ...rest }: SongModel,
  file: Uint8Array | null,
  worker: Worker,
): Promise<void> {
  const post = (message: GpWorkerMessage) => worker.postMessage(message);
  for (const track of tracks) {
    post(JSON.stringify(track));
    await new Promise((resolve) => setTimeout(resolve));
  }
  post({ task, rest: JSON.stringify(rest), file });
}
