import { type FileFilter, getIpcClient } from "@quavrelle/bridge";
import type { ConversionWarning, SongModel } from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";
import { audioRenderRequest, heardSong } from "../sound/index.ts";
import {
  beforeDialog,
  clearError,
  getTranslator,
  openDialog,
  reportFailure,
  showError,
  windowStore,
} from "../state/index.ts";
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
import { stayOpen } from "./unsaved-changes.ts";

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
  const path = await beforeDialog(choosePlace(suggestGpFileName(song.title), gpExportFilter()));
  if (path === null) return null;
  const make = async () => exported(song, gpSeed ?? (await gpVersionAt(path, song)));
  const { bytes, loss } = await whileExporting(make());
  const isTold = loss.every(({ code }) => told.some((warning) => warning.code === code));
  if (!isTold) await confirmed(loss);
  return writeExport(path, bytes);
}

/** Settles when the user wants the file nevertheless, and otherwise never. */
const confirmed = (warnings: readonly ConversionWarning[]) =>
  new Promise<void>((resolve) => {
    if (windowStore.getState().isClosing) stayOpen();
    openDialog("exportGp", { warnings, onConfirm: resolve });
  });

export async function exportMidi(): Promise<void> {
  clearError();
  const song = heardSong();
  try {
    const { encodeMidiExport } = await beforeDialog(import("@quavrelle/sequence/midi"));
    const bytes = encodeMidiExport(song);
    const chosen = await choosePlace(`${safeBaseName(song.title)}.mid`, midiExportFilter());
    const path = chosen && (await writeExport(chosen, bytes));
    if (path) console.info("[export] exported midi to", path);
  } catch (error) {
    reportFailure("[export] midi export failed:", "app.error.exportMidiFailed", error);
  }
}

/** Ends the audio export that runs. */
let audioJob = new AbortController();

/** Renders the song to a WAV file. Only one such export runs at a time, an AI client's included. */
export async function exportAudio(): Promise<void> {
  const { isRenderingAudio, renderAudioWav } = await beforeDialog(import("../sound/render/render-song.ts"));
  if (windowStore.getState().audioExport) return;
  clearError();
  if (isRenderingAudio()) return showError(getTranslator().t("app.error.exportBusy"));
  const request = audioRenderRequest();
  const { title } = request.song;
  const show = (progress: number) => windowStore.setState({ audioExport: { title, progress } });
  show(0);
  audioJob = new AbortController();
  const { signal } = audioJob;
  const write = async () => {
    // It takes much memory, and the system may end the page for that.
    await flushAutosave();
    const bytes = await renderAudioWav(request, { onProgress: show, isCancelled: () => signal.aborted });
    const chosen = bytes && (await choosePlace(`${safeBaseName(title)}.wav`, wavExportFilter()));
    return chosen && writeExport(chosen, bytes, signal);
  };
  try {
    const path = await whileExporting(write());
    if (path) console.info("[export] exported audio to", path);
  } catch (error) {
    reportFailure("[export] audio export failed:", "app.error.exportAudioFailed", error);
  } finally {
    windowStore.setState({ audioExport: null });
  }
}

/** The export ends as soon as its renderer notices, or at once while the file is being written. */
export const cancelAudioExport = (): void => audioJob.abort();

/** Lets the user choose where the file goes; null when they cancel. */
async function choosePlace(defaultName: string, filter: FileFilter): Promise<string | null> {
  const chosen = await getIpcClient().dialog.saveFile({ defaultName, filters: [filter] });
  return chosen?.path ?? null;
}

/** Gives where the file stands; null when the signal came before it did. */
async function writeExport(path: string, bytes: Uint8Array, signal?: AbortSignal): Promise<string | null> {
  if (signal?.aborted) return null;
  const { file } = getIpcClient();
  const job = crypto.randomUUID();
  const cancelled = new Promise<null>((resolve) =>
    signal?.addEventListener("abort", () => {
      file.cancelWrite(job);
      // Nobody waits for a disk that has gone.
      resolve(null);
    }),
  );
  const written = await whileExporting(Promise.race([file.write({ path, bytes, job }), cancelled]));
  return written?.path ?? null;
}

/** The window stays open until the work is done, unless the user wants otherwise. */
export async function whileExporting<Result>(work: Promise<Result>): Promise<Result> {
  const count = (change: number) =>
    windowStore.setState(({ exportCount }) => ({ exportCount: exportCount + change }));
  count(1);
  try {
    return await work;
  } catch (error) {
    // Whoever waited for it wants to read why.
    if (windowStore.getState().isClosing) stayOpen();
    throw error;
  } finally {
    count(-1);
  }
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
  // Most exports make a new file.
  const there = await getIpcClient()
    .file.read({ path })
    .catch(() => null);
  if (!there) return null;
  try {
    return (await askWorker("isVersion", song, there.bytes)) ? there.bytes : null;
  } catch (error) {
    console.warn("[export] the file that is written over could not be compared with the song:", error);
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
