/*
 * Turns an action's id into work on the score, the documents, the transport, the view or a dialog.
 * The entries read the stores when they run, so the table holds no state of its own. Some look
 * before they act: two of the exports at playback, the bend and whammy editors at the selection,
 * and the jumps between bar issues at whether there is a bar to go to.
 */
import type { AppActionId } from "@quavrelle/bridge";
import { systemBreakScope } from "@quavrelle/model";
import { openDialog } from "../../dialogs/frame/index.ts";
import {
  bendEditorTarget,
  documentViewStore,
  playbackStore,
  scoreStore,
  shownTracks,
  toggleSystemBreak,
  whammyEditorTarget,
} from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { nextBarFillIssue, prevBarFillIssue } from "../../panels/index.ts";
import { toggleBottomPanel } from "../bottom-panel-state.ts";
import { jumpToAddress } from "../cursor.ts";
import {
  exportAudio,
  exportGp,
  exportMidi,
  newDocument,
  openFromDialog,
  saveToFile,
  saveToNewFile,
} from "../documents/index.ts";
import { showError } from "../errors.ts";
import { playFromCursor, playFromStart, playPause } from "../transport.ts";
import { copy, cut, paste } from "./clipboard.ts";

/** What keys, toolbar, palette and menus can ask the application for. */
const ACTIONS: Readonly<Record<AppActionId, () => unknown>> = {
  undo: () => scoreStore.undo(),
  redo: () => scoreStore.redo(),
  new: () => newDocument(),
  open: openFromDialog,
  save: saveToFile,
  saveAs: saveToNewFile,
  exportGp,
  // This export and the audio export are turned down with a message while the song plays; exportGp
  // has no such check here.
  exportMidi: () => whenStopped(exportMidi),
  exportAudio: () => whenStopped(exportAudio),
  print: () => openDialog("pdf"),
  playPause,
  playFromStart,
  playFromCursor,
  copy,
  cut,
  paste,
  openBendEditor: () => {
    const { model, selection } = scoreStore.getState();
    // With no target in the selection nothing opens, and no message says so.
    if (bendEditorTarget(model, selection)) openDialog("bend");
  },
  openWhammyEditor: () => {
    const { model, selection } = scoreStore.getState();
    if (whammyEditorTarget(model, selection)) openDialog("whammy");
  },
  openTupletDialog: () => openDialog("tuplet"),
  openSectionDialog: () => openDialog("section"),
  togglePedalboard: toggleBottomPanel,
  nextBarIssue: () => jumpToIssue(nextBarFillIssue),
  prevBarIssue: () => jumpToIssue(prevBarFillIssue),
  toggleScoreView: () => documentViewStore.toggleScoreViewMode(),
  toggleSystemBreak: () => scoreStore.apply(toggleSystemBreak(shownSystemBreakScope())),
};

/**
 * The result is dropped, promises included, so a caller can't wait for an action to finish.
 */
export const runAppAction = (id: AppActionId): void => void ACTIONS[id]();

/** Whose system breaks the score view shows, and changes. */
export function shownSystemBreakScope() {
  return systemBreakScope(scoreStore.getState().model, shownTracks());
}

/**
 * Takes the function and not its promise, so that no export has begun when playback turns it down.
 */
function whenStopped(run: () => Promise<void>): void {
  if (playbackStore.getState().isPlaying) showError(getTranslator().t("app.error.exportWhilePlaying"));
  else void run();
}

function jumpToIssue(find: typeof nextBarFillIssue): void {
  const { model, selection } = scoreStore.getState();
  const address = find(model, selection.focus);
  // Without an address the cursor stays where it is.
  if (address) jumpToAddress(address);
}
