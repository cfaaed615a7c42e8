/*
 * Writes the open song as a .gp, MIDI or WAV file. Each export takes the song from `scoreStore`,
 * and a path that comes back empty means that no file was written, which is no error. Failures in
 * the work are logged and shown through `reportFailure`. The WAV export also shares two fields of
 * `windowStore` with the window: `exportProgress`, which is null when none runs, and
 * `isExportCancelled`, which the renderer asks for.
 */
import { getIpcClient } from "@quavrelle/bridge";
import { encodeMidiExport } from "@quavrelle/sequence";
import { isRenderingAudio, type OfflineRenderRequest, renderAudioWav } from "../../audio-output/index.ts";
import { openDialog } from "../../dialogs/frame/index.ts";
import {
  exportGpViaDialog,
  playbackStore,
  previewGpExportWarnings,
  safeBaseName,
  scoreStore,
} from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { pedalboardStore } from "../../pedalboard/index.ts";
import { defaultChainFor } from "../engine.ts";
import { clearError, reportFailure } from "../errors.ts";
import { windowStore } from "../window-store.ts";

/** Exports a .gp file, after a question when it can't hold everything. */
export async function exportGp(): Promise<void> {
  clearError();
  const { model, gpSeed } = scoreStore.getState();
  try {
    const warnings = await previewGpExportWarnings(model, gpSeed);
    // The dialog calls `writeGp` after this function has returned, so `writeGp` has to catch its
    // own failures.
    if (warnings.length > 0) openDialog("exportGp", { warnings, onConfirm: writeGp });
    else await writeGp();
  } catch (error) {
    reportFailure("[export] gp export preflight failed:", "app.error.exportGpFailed", error);
  }
}

async function writeGp(): Promise<void> {
  // Read anew, since time may have passed while the warnings were on show.
  const { model, gpSeed } = scoreStore.getState();
  try {
    const path = await exportGpViaDialog(model, gpSeed);
    if (path) console.info("[export] exported gp to", path);
  } catch (error) {
    reportFailure("[export] gp export failed:", "app.error.exportGpFailed", error);
  }
}

export async function exportMidi(): Promise<void> {
  clearError();
  const { model } = scoreStore.getState();
  try {
    const path = await askAndWrite(model.title, "mid", encodeMidiExport(model));
    if (path) console.info("[export] exported midi to", path);
  } catch (error) {
    reportFailure("[export] midi export failed:", "app.error.exportMidiFailed", error);
  }
}

/** Renders the song to a WAV file. Only one such export runs at a time. */
export async function exportAudio(): Promise<void> {
  // `exportProgress` also covers the time in the save dialog, when nothing is rendered any more. A
  // refused call returns before it can touch the banner or the running export's cancel flag.
  if (windowStore.getState().exportProgress !== null || isRenderingAudio()) return;
  clearError();
  // Set before the first await, so a second call already finds 0 instead of null. A cancel flag
  // left from an earlier export would end this one too.
  windowStore.setState({ exportProgress: 0, isExportCancelled: false });
  const request = audioRenderRequest();
  try {
    const bytes = await renderAudioWav(request, {
      onProgress: (exportProgress) => windowStore.setState({ exportProgress }),
      isCancelled: () => windowStore.getState().isExportCancelled,
    });
    // Without bytes no save dialog opens. The title comes from the request, so the name fits the
    // song that was rendered.
    const path = bytes && (await askAndWrite(request.song.title, "wav", bytes));
    if (path) console.info("[export] exported audio to", path);
  } catch (error) {
    reportFailure("[export] audio export failed:", "app.error.exportAudioFailed", error);
  } finally {
    windowStore.setState({ exportProgress: null });
  }
}

/** The open song as it is heard at the moment. */
export function audioRenderRequest(): OfflineRenderRequest {
  const { voiceType, masterGain, live: livePedalboards } = pedalboardStore.getState();
  const { mutedTracks, soloTracks } = playbackStore.getState();
  const { model: song } = scoreStore.getState();
  return { song, voiceType, masterGain, defaultChainFor, livePedalboards, mutedTracks, soloTracks };
}

/** The export ends as soon as its renderer notices. */
export const cancelAudioExport = (): void => windowStore.setState({ isExportCancelled: true });

/**
 * Gives the path, or null when nothing was saved.
 */
async function askAndWrite(
  title: string,
  extension: "mid" | "wav",
  bytes: Uint8Array,
): Promise<string | null> {
  const name = getTranslator().t(extension === "mid" ? "file.filter.midi" : "file.filter.wav");
  const saved = await getIpcClient().dialog.saveFile({
    defaultName: `${safeBaseName(title)}.${extension}`,
    filters: [{ name, extensions: [extension] }],
    bytes,
  });
  return saved?.path ?? null;
}
