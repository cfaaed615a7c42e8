/*
 * Encodes the open song in one of three formats and writes the bytes to the path of the action.
 * Each exporter has its bytes complete before it calls `writeExportBytes`, which does the writing
 * and turns a closed dialog or a failed write into a result. An error while encoding or rendering
 * isn't caught here and reaches the caller.
 */
import { type FileFilter, getIpcClient } from "@quavrelle/bridge";
import { encodeMidiExport } from "@quavrelle/sequence";
import { isRenderingAudio, renderAudioWav } from "../../audio-output/index.ts";
import { encodeGpExport, gpExportFilter, playbackStore, scoreStore } from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { messageOf } from "../tool-error.ts";
import type { WindowServices } from "../window-services.ts";
import { type AppActionResult, type ExportAction, refused } from "./action.ts";

export async function exportGpToPath(action: ExportAction): Promise<AppActionResult> {
  // Both come from one snapshot, taken before the encoder is awaited.
  const { model, gpSeed } = scoreStore.getState();
  return writeExportBytes(action, ".gp", await encodeGpExport(model, gpSeed), gpExportFilter());
}

export function exportMidiToPath(action: ExportAction): Promise<AppActionResult> {
  const filter = { name: getTranslator().t("file.filter.midi"), extensions: ["mid"] };
  return writeExportBytes(action, "MIDI", encodeMidiExport(scoreStore.getState().model), filter);
}

/** Renders the song as it plays. Ends early, without a file, when nobody waits for it any more. */
export async function exportAudioToPath(
  action: ExportAction,
  { audioRenderRequest }: WindowServices,
  signal: AbortSignal,
): Promise<AppActionResult> {
  const { path } = action;
  // Checked before rendering starts, so a refusal costs no work.
  if (playbackStore.getState().isPlaying)
    return refused(
      "playback-locked",
      "cannot export audio while playback is running; stop playback and retry",
      { path },
    );
  if (isRenderingAudio())
    return refused("busy", "another audio export is still rendering; wait for it to finish and retry", {
      path,
    });
  const bytes = await renderAudioWav(audioRenderRequest(), { isCancelled: () => signal.aborted });
  // The signal may fire after the renderer last asked. Without the second check, complete bytes
  // would still be written for a caller who has gone.
  if (!bytes || signal.aborted)
    return refused("cancelled", "audio rendering was cancelled (the caller stopped waiting)", { path });
  const filter = { name: getTranslator().t("file.filter.wav"), extensions: ["wav"] };
  return writeExportBytes(action, "WAV", bytes, filter);
}

async function writeExportBytes(
  { path, overwrite }: ExportAction,
  label: string,
  bytes: Uint8Array,
  filter: FileFilter,
): Promise<AppActionResult> {
  try {
    const request = { path, bytes, filters: [filter], failIfExists: !overwrite };
    const written = await getIpcClient().file.export(request);
    if (!written)
      return refused("cancelled", "the user closed the save dialog without choosing a location", { path });
    // After a dialog the file may lie elsewhere than `path`, so the message names `written.path`
    // and says why.
    const chosen = written.viaDialog
      ? " (this build is sandboxed, so the user chose the location; the requested path was used only as the suggested file name)"
      : "";
    return { ok: true, message: `exported ${label} to ${written.path}${chosen}`, data: { ...written } };
  } catch (error) {
    const hint = overwrite ? "" : " (pass overwrite: true to replace an existing file)";
    return {
      ok: false,
      message: `could not write ${path}: ${messageOf(error)}${hint}`,
      data: { path, overwrite },
    };
  }
}
