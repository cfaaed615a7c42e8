/*
 * Turns an action's id into its effect on the score, playback, files, settings or dialogs. The id
 * passes several gates in turn: a focused text field may take it, an open dialog or context menu
 * stops it, typed text is committed, and isActionAllowed decides from the document and playback.
 * Only then is the effect looked up, first among the edit commands, then the track presets, then
 * the table here. Effects read the stores when they run, so they work on the state that the commit
 * has left.
 */
import { getIpcClient, isActionAllowed, type MenuActionId } from "@quavrelle/bridge";
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { audioInputStore, captureStore } from "../../audio-input/index.ts";
import { isDialogOpen, openDialog } from "../../dialogs/frame/index.ts";
import {
  ADD_TRACK_PRESETS,
  bendEditorTarget,
  commitFocusedField,
  documentViewStore,
  isTextContext,
  MENU_COMMANDS,
  moveTrack,
  NATIVE_EDIT_COMMANDS,
  playbackStore,
  scoreStore,
  showAllTracksOnMultiTrack,
  toggleSystemBreak,
  whammyEditorTarget,
} from "../../editing/index.ts";
import { getTranslator } from "../../i18n/index.ts";
import { addPresetTrack, askToDeleteTrack, nextBarFillIssue, prevBarFillIssue } from "../../panels/index.ts";
import { DISPLAY_SCALE_STEP, uiSettingsStore } from "../../settings/index.ts";
import { toggleBottomPanel } from "../bottom-panel-state.ts";
import { jumpToAddress } from "../cursor.ts";
import {
  closeDocument,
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
import { windowStore } from "../window-store.ts";
import { copy, cut, paste } from "./clipboard.ts";
import { shownSystemBreakScope } from "./system-break-scope.ts";

/**
 * Gives a function for the table. The current scale is read inside it, so that a second zoom
 * builds on the first and not on the scale at loading.
 */
const zoomBy = (step: number) => () =>
  uiSettingsStore.setDisplayScale(uiSettingsStore.getState().displayScale + step);
/**
 * The factor goes to the store unchanged: speed(0.5) sets 0.5, and speed(1) undoes it, as factors
 * replace each other and don't multiply.
 */
const speed = (factor: number) => () => playbackStore.setPlaybackSpeed(factor);
/**
 * Only requests the focus; the text itself is typed in the inspector afterwards.
 */
const inspect = (field: "text" | "chordName" | "lyrics") => () =>
  uiSettingsStore.requestInspectorFocus(field);
/** For what needs a guitar, a bass or the like under the cursor. */
const onStrings = (run: () => void) => () => {
  // Tested when the action runs, because the focused track changes while the table stays the same.
  // On any other kind of track, or none, the action ends here without a message.
  const track = focusedTrack();
  if (track && isStringsTrack(track)) run();
};

/** What the actions do that are neither edits nor new tracks, which have tables of their own. */
const EFFECTS: Partial<Readonly<Record<MenuActionId, () => unknown>>> = {
  "file.new": () => newDocument(),
  "file.open": openFromDialog,
  "file.close": closeDocument,
  "file.save": saveToFile,
  "file.saveAs": saveToNewFile,
  "file.exportGp": exportGp,
  "file.exportMidi": () => whenStopped(exportMidi),
  "file.exportAudio": () => whenStopped(exportAudio),
  "file.exportPdf": () => openDialog("pdf"),
  "file.print": () => openDialog("pdf"),

  "edit.undo": () => scoreStore.undo(),
  "edit.redo": () => scoreStore.redo(),
  "edit.cut": cut,
  "edit.copy": copy,
  "edit.paste": paste,

  "note.bend": () => {
    const { model, selection } = scoreStore.getState();
    // The editor needs a target in the selection; without one the action does nothing.
    if (bendEditorTarget(model, selection)) openDialog("bend");
  },
  "note.whammy": () => {
    const { model, selection } = scoreStore.getState();
    // Has a test of its own, as a selection that suits the bend editor needn't suit this one.
    if (whammyEditorTarget(model, selection)) openDialog("whammy");
  },
  "note.tuplet": () => openDialog("tuplet"),
  "note.audioInput": () => captureStore.toggle(),
  "note.tuner": () => openDialog("tuner"),
  "note.calibrate": onStrings(() => openDialog("calibration", { origin: "palette" })),
  "note.record": onStrings(() => openDialog("record")),

  "beat.text": inspect("text"),
  "beat.chord": inspect("chordName"),
  "beat.lyrics": inspect("lyrics"),

  "bar.section": () => openDialog("section"),
  "bar.systemBreak": () => scoreStore.apply(toggleSystemBreak(shownSystemBreakScope())),
  "bar.timeKey": () => openDialog("timeKey"),

  "track.properties": () => openDialog("trackProps", { trackIndex: focusedTrackIndex() }),
  "track.tuning": onStrings(() => openDialog("tuning")),
  "track.moveUp": () => scoreStore.apply(moveTrack(focusedTrackIndex(), -1)),
  "track.moveDown": () => scoreStore.apply(moveTrack(focusedTrackIndex(), 1)),
  "track.delete": () => askToDeleteTrack(focusedTrackIndex()),
  "track.showAll": () => {
    // The view changes before the edit is applied, so the edit finds the multi-track view already
    // set.
    documentViewStore.setScoreViewMode("multi");
    scoreStore.apply(showAllTracksOnMultiTrack());
  },

  "play.playPause": playPause,
  "play.fromStart": playFromStart,
  "play.fromCursor": playFromCursor,
  "play.loop": () => playbackStore.toggleLoop(),
  "play.metronome": () => playbackStore.toggleMetronome(),
  "play.countIn": () => playbackStore.toggleCountIn(),
  "play.liveInput": toggleLiveInput,
  "play.speed050": speed(0.5),
  "play.speed075": speed(0.75),
  "play.speed100": speed(1),
  "play.speed150": speed(1.5),
  "play.speed200": speed(2),

  "view.zoomIn": zoomBy(DISPLAY_SCALE_STEP),
  "view.zoomOut": zoomBy(-DISPLAY_SCALE_STEP),
  "view.zoomReset": () => uiSettingsStore.setDisplayScale(1),
  "view.layoutPage": () => uiSettingsStore.setLayoutMode("page"),
  "view.layoutHorizontal": () => uiSettingsStore.setLayoutMode("horizontal"),
  "view.scoreSingle": () => documentViewStore.setScoreViewMode("single"),
  "view.scoreMulti": () => documentViewStore.setScoreViewMode("multi"),
  "view.scoreToggle": () => documentViewStore.toggleScoreViewMode(),
  "view.nextBarIssue": () => jumpToIssue(nextBarFillIssue),
  "view.prevBarIssue": () => jumpToIssue(prevBarFillIssue),
  "view.toggleLeftPanel": () => uiSettingsStore.toggleTrackPanel(),
  "view.toggleInspector": () => uiSettingsStore.toggleInspector(),
  "view.togglePedalboard": toggleBottomPanel,

  "app.settings": () => openDialog("settings", { tab: "general" }),
  "app.about": () => openDialog("about"),
  "help.shortcuts": () => openDialog("settings", { tab: "shortcuts" }),
  "help.licenses": () => openDialog("licenses"),
};

/**
 * Does what a menu, a key or a button asks for. While a dialog or another menu is open nothing happens; in a text
 * field, cut, copy, paste and undo are the field's own, and all others meet the song with the typed text in it.
 */
export function runAction(id: MenuActionId): void {
  // Stands before the other gates: a text field in a dialog keeps its own cut and paste, and
  // undoing there neither commits the field nor touches the song. For an id without a native
  // command this is undefined, and the action goes on even from a text field.
  const native = NATIVE_EDIT_COMMANDS[id];
  if (native && isTextContext(document.activeElement)) {
    getIpcClient().edit.native(native);
    return;
  }
  // Returns before the commit, so an action stopped by a dialog or menu leaves a half-typed field
  // alone.
  if (isDialogOpen() || document.querySelector(".context-menu")) return;
  // Has to come before the effect. Saving, for example, would otherwise write the song without the
  // text still in the field. The commit happens even if the action then turns out not to be
  // allowed.
  commitFocusedField();
  // Both states are read after the commit, so the decision rests on what holds when the effect
  // starts.
  const isDocumentOpen = !windowStore.getState().isStartScreen;
  const { isPlaying } = playbackStore.getState();
  // An id without an effect passes silently. The result is dropped, so callers can't wait for a
  // save or an export to end.
  if (isActionAllowed(id, { isDocumentOpen, isPlaying })) effectOf(id)?.();
}

/**
 * The first table that knows the id wins, so an entry in EFFECTS for an edit command or a track
 * preset would never be reached.
 */
function effectOf(id: MenuActionId): (() => unknown) | undefined {
  const createCommand = MENU_COMMANDS[id];
  // The command is created inside the returned function, so looking an effect up changes nothing.
  if (createCommand) return () => scoreStore.apply(createCommand());
  const preset = ADD_TRACK_PRESETS[id];
  if (preset) return () => addPresetTrack(preset);
  return EFFECTS[id];
}

/**
 * Read afresh at each call. Moving or deleting a track therefore concerns the one focused at that
 * moment.
 */
const focusedTrackIndex = (): number => scoreStore.getState().selection.focus.trackIndex;
/**
 * Undefined when no track has that index, which onStrings checks before it reads the track.
 */
const focusedTrack = (): TrackModel | undefined => scoreStore.getState().model.tracks[focusedTrackIndex()];

/**
 * Works in three ways: with audio input disabled it opens the audio settings and leaves live input
 * as it is; with live input on it turns it off; otherwise it asks the store to turn it on.
 */
function toggleLiveInput(): void {
  const { isEnabled, isLiveOn } = audioInputStore.getState();
  if (!isEnabled) openDialog("settings", { tab: "audio" });
  else if (isLiveOn) audioInputStore.setLiveOn(false);
  else audioInputStore.requestLiveOn();
}

/**
 * Receives the export as a function, so that nothing has started when playback leads to the
 * message instead.
 */
function whenStopped(run: () => Promise<void>): void {
  if (playbackStore.getState().isPlaying) showError(getTranslator().t("app.error.exportWhilePlaying"));
  else void run();
}

/**
 * Serves both directions: the function passed in searches from the focus, forwards or backwards,
 * and the cursor moves only if it returns an address.
 */
function jumpToIssue(find: typeof nextBarFillIssue): void {
  const { model, selection } = scoreStore.getState();
  const address = find(model, selection.focus);
  if (address) jumpToAddress(address);
}
