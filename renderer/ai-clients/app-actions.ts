import { type FileFilter, getIpcClient } from "@quavrelle/bridge";
import {
  getBeat,
  isSameList,
  isSameValue,
  isSilent,
  type SongModel,
  voiceAt,
  voiceBeatOffsetTicks,
} from "@quavrelle/model";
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
  previewGpExportWarnings,
  saveOpenDocument,
  showClientSong,
  supersedeAutosave,
  wavExportFilter,
} from "../files/index.ts";
import { audioRenderRequest, heardSong } from "../sound/index.ts";
import { getTranslator, playbackStore } from "../state/index.ts";
import {
  type AppAction,
  type AppActionResult,
  type ExportAction,
  type ReplaceAction,
  refused,
} from "./plans/plan.ts";
import { describeWarning, heardTracks, mixWords, someOf, unfilledBars } from "./reading.ts";
import { hasCopy, hasOldCopy, noteReading } from "./seen-songs.ts";
import { messageOf } from "./tool-error.ts";

/** Why the action can't be carried out as things are; null when nothing stands in its way. */
export async function obstacleTo(action: AppAction, client: string): Promise<AppActionResult | null> {
  const { filePath, dirty } = scoreStore.getState();
  if (action.kind === "save" && filePath === null)
    return refused(
      "no-file-path",
      "this song has no file path yet (new / imported from .gp / sample score); ask the user to save it once from the app, then retry",
      { dirty },
    );
  if (action.kind === "replaceDocument") return obstacleToReplacing(action, client);
  if (action.kind !== "exportAudio") return null;
  const { path } = action;
  if (playbackStore.getState().isPlaying)
    return refused(
      "playback-locked",
      "the song is playing, and cannot be exported as audio until it stops. Ask the user to stop it, then call again",
      { path },
    );
  const { isRenderingAudio } = await import("../sound/render/render-song.ts");
  if (!isRenderingAudio()) return null;
  return refused("busy", "another audio export is still rendering; wait for it to finish and retry", {
    path,
  });
}

function obstacleToReplacing(action: ReplaceAction, client: string): AppActionResult | null {
  if (playbackStore.getState().isPlaying || takeStore.getState().take)
    return refused(
      "playback-locked",
      "the song is playing or being recorded, and cannot be replaced until that stops. Ask the user to stop it, then call again",
    );
  if (isSameValue(scoreStore.getState().model, action.song))
    return refused(
      "no-op",
      sentences("nothing changed: the open song is the same, and keeps its undo history and its file", [
        leftOutText(action),
      ]),
    );
  if (!hasOldCopy(client)) return null;
  return refused(
    "outdated",
    "nothing was replaced: the user or another client has changed the song since you last read it, and that would be lost. Read it again, by song://current or by getSongMetadata, getTracksSummary and getBarRange for all bars of all tracks, make your change there, then call again. While they go on writing, the tools for single edits get further",
  );
}

/** Carries the client's action out. The signal says that nobody waits for it any more. */
export async function runAppAction(
  action: AppAction,
  client: string,
  signal: AbortSignal,
): Promise<AppActionResult> {
  const obstacle = await obstacleTo(action, client);
  if (obstacle) return obstacle;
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
      return replaceCurrentDocument(action, client);
  }
}

/** Saves over the document's file. Rejects when the song can't be saved or the disk refuses. */
async function saveCurrentDocument(): Promise<AppActionResult> {
  const { documentInstance } = scoreStore.getState();
  const saved = await saveOpenDocument();
  if (!saved) return refused("cancelled", "not saved");
  const { path, song } = saved;
  void addRecentFile(path, song.title);
  const now = scoreStore.getState();
  const editedDuringSave = now.documentInstance === documentInstance && now.dirty;
  const unsaved = editedDuringSave ? ", but edits made during the save are still unsaved" : "";
  return { ok: true, message: `saved to ${path}${unsaved}`, data: { path, editedDuringSave } };
}

/** The song that a client has sent last, as it was then. */
let sentSong: SongModel | null = null;

/**
 * Puts the song in the place of the open one, whose unsaved changes can be restored at the next start. Of a song that clients
 * revise again and again, that is each version in which the user has written something.
 */
function replaceCurrentDocument(action: ReplaceAction, client: string): AppActionResult {
  const { song } = action;
  const { model: before, selection, isCursorPlaced, undoStack } = scoreStore.getState();
  const isChanged = hasCopy(client);
  const isRevised = isRevision(action, client);
  // In a long history the first steps are forgotten: any of them may have been the user's.
  const isAllKnown = (undoStack[0]?.model ?? before) === sentSong;
  const isAllByClients = isAllKnown && undoStack.every((step) => step.isByClient);
  const isNextVersion = isChanged && song.title === before.title && hasBarInCommon(before, song);
  const show = () => showClientSong(song, isRevised);
  if (isNextVersion && isAllByClients) supersedeAutosave(show);
  else {
    // The changes are on their way to the disk when this returns: nothing has to wait for them.
    void flushAutosave();
    show();
  }
  sentSong = song;
  // The user goes on where they were: their next key would write into the first bar.
  if (isChanged && !isRevised && isCursorPlaced) scoreStore.setSelection(selection);
  noteReading(client, true);
  const trackCount = song.tracks.length;
  const barCount = song.masterBars.length;
  return {
    ok: true,
    message: sentences(
      `replaced the song (${trackCount} tracks, ${barCount} bars); the undo history was discarded, and the song has no file until the user saves it`,
      [unfilledBars(before, song), leftOutText(action)],
    ),
    data: { trackCount, barCount, undoCleared: true },
  };
}

/** Whether the client sends the open song back with the same tracks and bars: the user goes on with what they are at. */
const isRevision = ({ song }: ReplaceAction, client: string): boolean =>
  hasCopy(client) && hasSameTracksAndBars(scoreStore.getState().model, song);

/**
 * Whether a text that the user is typing still has its place afterwards, and so needn't get into the song before: the beat
 * under the cursor begins where it did.
 */
export function leavesTyping(action: AppAction, client: string): boolean {
  if (action.kind !== "replaceDocument" || !isRevision(action, client)) return false;
  const { model, selection } = scoreStore.getState();
  const startIn = (song: SongModel) =>
    getBeat(song, selection.focus) &&
    voiceBeatOffsetTicks(voiceAt(song, selection.focus)!.beats, selection.focus.beatIndex);
  const start = startIn(action.song);
  return start !== undefined && start === startIn(model);
}

/** Whether each place of one song is there in the other, too. */
const hasSameTracksAndBars = (a: SongModel, b: SongModel): boolean =>
  a.masterBars.length === b.masterBars.length &&
  isSameList(
    a.tracks.map(({ name }) => name),
    b.tracks.map(({ name }) => name),
  );

/** Whether any bar plays the same in both: a client may write one untitled song after another. */
const hasBarInCommon = (a: SongModel, b: SongModel): boolean =>
  a.tracks.some(({ bars }, trackIndex) =>
    bars.some(
      (bar, index) => !bar.voices.every(isSilent) && isSameValue(bar, b.tracks[trackIndex]?.bars[index]),
    ),
  );

const sentences = (first: string, more: readonly (string | null)[]): string =>
  [first, ...more].filter(Boolean).join(". ");

const leftOutText = ({ leftOut }: ReplaceAction): string | null =>
  leftOut.length > 0 ? `These fields mean nothing and were left out: ${someOf(leftOut)}` : null;

async function exportGpToPath(action: ExportAction): Promise<AppActionResult> {
  const song = heardSong();
  const seed =
    scoreStore.getState().gpSeed ?? (action.overwrite ? await gpVersionAt(action.path, song) : null);
  const written = await writeExportBytes(action, ".gp", await encodeGpExport(song, seed), gpExportFilter());
  const warnings = (await previewGpExportWarnings(song, seed)).map(describeWarning);
  if (!written.ok || warnings.length === 0) return written;
  const loss = warnings.map(({ message }) => message).join(" ");
  return { ...written, message: `${written.message}. ${loss}`, data: { ...written.data, warnings } };
}

function exportMidiToPath(action: ExportAction): Promise<AppActionResult> {
  return writeExportBytes(action, "MIDI", encodeMidiExport(heardSong()), midiExportFilter());
}

/** Renders the song as it plays. Ends early, without a file, when nobody waits for it any more. */
async function exportAudioToPath(action: ExportAction, signal: AbortSignal): Promise<AppActionResult> {
  const { renderAudioWav } = await import("../sound/render/render-song.ts");
  const unheard = heardTracks().filter(({ isHeard }) => !isHeard);
  const bytes = await renderAudioWav(audioRenderRequest(), { isCancelled: () => signal.aborted });
  if (!bytes || signal.aborted)
    return refused("cancelled", "audio rendering was cancelled (the caller stopped waiting)", {
      path: action.path,
    });
  const written = await writeExportBytes(action, "WAV", bytes, wavExportFilter());
  if (!written.ok || unheard.length === 0) return written;
  const names = unheard.map((heard) => `trackIndex ${heard.index}, ${heard.track.name} (${mixWords(heard)})`);
  return {
    ...written,
    message: `${written.message}. It leaves out what the user doesn't hear at the moment: ${someOf(names)}. Only they can change that`,
    data: { ...written.data, unheardTracks: unheard.map(({ index }) => index) },
  };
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
    const reason = messageOf(error);
    const hint = reason.startsWith("File already exists")
      ? " (pass overwrite: true to replace an existing file)"
      : "";
    return {
      ok: false,
      message: `could not write ${path}: ${reason}${hint}`,
      data: { path, overwrite },
    };
  }
}

/** What the user is asked to approve, and what they must not miss in it. */
export function describeAppAction(
  action: AppAction,
  filePath: string | null,
): { readonly summary: string; readonly warning: string | null } {
  const { t } = getTranslator();
  if (action.kind === "save")
    return {
      summary: t("mcp.approval.save", { path: filePath ?? t("mcp.approval.noFilePath") }),
      warning: null,
    };
  if (action.kind === "replaceDocument") {
    const { tracks, masterBars } = action.song;
    return {
      summary: t("mcp.approval.replaceDocument", {
        tracks: t("mcp.approval.trackCount", { count: tracks.length }),
        bars: t("mcp.approval.barCount", { count: masterBars.length }),
      }),
      warning: filePath && t("mcp.approval.losesFile", { path: filePath }),
    };
  }
  const { kind, path, overwrite } = action;
  return {
    summary: t(`mcp.approval.${kind}${overwrite ? "Overwrite" : ""}`, { path }),
    warning: overwrite ? t("mcp.approval.replacesFile") : null,
  };
}
