import { type FileFilter, getIpcClient } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { encodeMidiExport } from "@quavrelle/sequence/midi";
import { takeStore } from "../audio-input/index.ts";
import { scoreStore } from "../editing/index.ts";
import {
  addRecentFile,
  encodeGpExport,
  flushAutosave,
  gpExportFilter,
  gpVersionAt,
  midiExportFilter,
  saveOpenDocument,
  showDocument,
  wavExportFilter,
} from "../files/index.ts";
import { audioRenderRequest } from "../sound/index.ts";
import { getTranslator, playbackStore } from "../state/index.ts";
import { type AppAction, type AppActionResult, type ExportAction, refused } from "./plans/plan.ts";
import { messageOf } from "./tool-error.ts";

/** Carries the action out. The signal says that nobody waits for it any more. */
export async function runAppAction(action: AppAction, signal: AbortSignal): Promise<AppActionResult> {
  switch (action.kind) {
    case "save":
      return saveCurrentDocument();
    case "exportGp":
      return exportGpToPath(action);
    case "exportMidi":
      return exportMidiToPath(action);
    case "exportAudio":
      return exportAudioToPath(action, signal);
    case "replaceDocument":
      return replaceCurrentDocument(action.song);
  }
}

/** Saves over the document's file. Rejects when the song can't be saved or the disk refuses. */
async function saveCurrentDocument(): Promise<AppActionResult> {
  const { filePath, dirty, documentInstance } = scoreStore.getState();
  if (filePath === null)
    return refused(
      "no-file-path",
      "this song has no file path yet (new / imported from .gp / sample score); ask the user to save it once from the app, then retry",
      { dirty },
    );
  const saved = await saveOpenDocument();
  if (!saved) return refused("cancelled", "not saved");
  const { path, song } = saved;
  void addRecentFile(path, song.title);
  const now = scoreStore.getState();
  const editedDuringSave = now.documentInstance === documentInstance && now.model !== song;
  const unsaved = editedDuringSave ? ", but edits made during the save are still unsaved" : "";
  return { ok: true, message: `saved to ${path}${unsaved}`, data: { path, editedDuringSave } };
}

/**
 * Puts the song in the place of the open one, whose unsaved changes can be restored at the next start, with the take that
 * the user is playing.
 */
function replaceCurrentDocument(song: SongModel): AppActionResult {
  if (playbackStore.getState().isPlaying)
    return refused("playback-locked", "cannot replace the song during playback");
  takeStore.getState().take?.write();
  // The changes are on their way to the disk when this returns: nothing has to wait for them.
  void flushAutosave();
  showDocument(song, { dirty: true });
  const trackCount = song.tracks.length;
  const barCount = song.masterBars.length;
  return {
    ok: true,
    message: `replaced the song (${trackCount} tracks, ${barCount} bars); the undo history was discarded`,
    data: { trackCount, barCount, undoCleared: true },
  };
}

async function exportGpToPath(action: ExportAction): Promise<AppActionResult> {
  const { model, gpSeed } = scoreStore.getState();
  const seed = gpSeed ?? (action.overwrite ? await gpVersionAt(action.path, model) : null);
  return writeExportBytes(action, ".gp", await encodeGpExport(model, seed), gpExportFilter());
}

function exportMidiToPath(action: ExportAction): Promise<AppActionResult> {
  return writeExportBytes(action, "MIDI", encodeMidiExport(scoreStore.getState().model), midiExportFilter());
}

/** Renders the song as it plays. Ends early, without a file, when nobody waits for it any more. */
async function exportAudioToPath(action: ExportAction, signal: AbortSignal): Promise<AppActionResult> {
  const { path } = action;
  const { isRenderingAudio, renderAudioWav } = await import("../sound/render/render-song.ts");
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
  if (!bytes || signal.aborted)
    return refused("cancelled", "audio rendering was cancelled (the caller stopped waiting)", { path });
  return writeExportBytes(action, "WAV", bytes, wavExportFilter());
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

/** What the user is asked to approve, in one line. */
export function describeAppAction(action: AppAction, filePath: string | null): string {
  const { t } = getTranslator();
  if (action.kind === "save")
    return t("mcp.approval.save", { path: filePath ?? t("mcp.approval.noFilePath") });
  if (action.kind === "replaceDocument") {
    const { tracks, masterBars } = action.song;
    return t("mcp.approval.replaceDocument", {
      tracks: t("mcp.approval.trackCount", { count: tracks.length }),
      bars: t("mcp.approval.barCount", { count: masterBars.length }),
    });
  }
  return t(`mcp.approval.${action.kind}${action.overwrite ? "Overwrite" : ""}`, { path: action.path });
}
