/*
 * Carries out menu items by id. An editing command goes to the focused text field if there is one;
 * anything else is looked up among the edit commands, the presets for new tracks and the table
 * here, in that order. What is found carries a condition, which is checked against the start
 * screen and playback just before it runs. Edits are applied to the score store, while other items
 * go on to the application actions, the settings or a dialog.
 */
import { type AppActionId, getIpcClient, type MenuActionId } from "@quavrelle/bridge";
import { isStringsTrack, type TrackModel } from "@quavrelle/model";
import { isDialogOpen, openDialog } from "../../dialogs/frame/index.ts";
import {
  ADD_TRACK_PRESETS,
  documentViewStore,
  isTextContext,
  MENU_COMMANDS,
  NATIVE_EDIT_COMMANDS,
  playbackStore,
  scoreStore,
  showAllTracksOnMultiTrack,
} from "../../editing/index.ts";
import { askToDeleteTrack } from "../../panels/index.ts";
import { DISPLAY_SCALE_STEP, uiSettingsStore } from "../../settings/index.ts";
import { closeDocument } from "../documents/index.ts";
import { noteCapture, toggleLiveInput } from "../stand-ins.tsx";
import { addPresetTrack, moveTrackBy } from "../tracks.ts";
import { windowStore } from "../window-store.ts";
import { runAppAction } from "./app-actions.ts";

interface MenuAction {
  /** Always, with a document open, or only while that is not playing. */
  readonly when: "always" | "editing" | "stopped";
  /**
   * What it returns is ignored, so a promise isn't awaited.
   */
  readonly run: () => unknown;
}

/**
 * The condition is stored beside the effect and not tested here, so building the table reads no
 * window or playback state.
 */
const always = (run: () => unknown): MenuAction => ({ when: "always", run });
const editing = (run: () => unknown): MenuAction => ({ when: "editing", run });
const stopped = (run: () => unknown): MenuAction => ({ when: "stopped", run });
/**
 * Runs nothing yet: app("save") gives the table a function that calls runAppAction once the item
 * is chosen.
 */
const app = (id: AppActionId) => () => runAppAction(id);

/**
 * The scale is read when the item is chosen, not when the table is built, so each zoom starts from
 * the scale of that moment.
 */
const zoomBy = (step: number) => () =>
  uiSettingsStore.setDisplayScale(uiSettingsStore.getState().displayScale + step);
/**
 * Counts as editing, so the speed can be changed while the song plays; speed(0.75) hands 0.75 to
 * the store.
 */
const speed = (factor: number) => editing(() => playbackStore.setPlaybackSpeed(factor));
/**
 * Only asks for the focus in a field of the inspector and edits nothing itself, yet it is refused
 * during playback like an edit.
 */
const inspect = (field: "text" | "chordName" | "lyrics") =>
  stopped(() => uiSettingsStore.requestInspectorFocus(field));
/** For what needs a guitar, a bass or the like under the cursor. */
const onStrings = (run: () => void) => () => {
  // Looked up when the item is chosen, since the focus moves. Without a track, or on one that
  // isn't a strings track, nothing happens.
  const track = focusedTrack();
  if (track && isStringsTrack(track)) run();
};

/** The menu actions that are neither edits nor new tracks, which have tables of their own. */
const ACTIONS: Partial<Readonly<Record<MenuActionId, MenuAction>>> = {
  "file.new": always(app("new")),
  "file.open": always(app("open")),
  "file.close": editing(closeDocument),
  "file.save": editing(app("save")),
  "file.saveAs": editing(app("saveAs")),
  "file.exportGp": editing(app("exportGp")),
  "file.exportMidi": editing(app("exportMidi")),
  "file.exportAudio": editing(app("exportAudio")),
  "file.exportPdf": editing(app("print")),
  "file.print": editing(app("print")),

  "edit.undo": stopped(app("undo")),
  "edit.redo": stopped(app("redo")),
  "edit.cut": stopped(app("cut")),
  "edit.copy": editing(app("copy")),
  "edit.paste": stopped(app("paste")),

  "note.bend": stopped(app("openBendEditor")),
  "note.whammy": stopped(app("openWhammyEditor")),
  "note.tuplet": stopped(app("openTupletDialog")),
  "note.audioInput": editing(noteCapture.onToggle),
  "note.tuner": editing(() => openDialog("tuner")),
  "note.calibrate": editing(onStrings(() => openDialog("calibration", { origin: "palette" }))),
  "note.record": editing(onStrings(() => openDialog("record"))),

  "beat.text": inspect("text"),
  "beat.chord": inspect("chordName"),
  "beat.lyrics": inspect("lyrics"),

  "bar.section": stopped(app("openSectionDialog")),
  "bar.systemBreak": stopped(app("toggleSystemBreak")),
  "bar.timeKey": stopped(() => openDialog("timeKey")),

  "track.properties": editing(() => openDialog("trackProps", { trackIndex: focusedTrackIndex() })),
  "track.tuning": stopped(onStrings(() => openDialog("tuning"))),
  "track.moveUp": stopped(() => moveTrackBy(focusedTrackIndex(), -1)),
  "track.moveDown": stopped(() => moveTrackBy(focusedTrackIndex(), 1)),
  "track.delete": stopped(() => askToDeleteTrack(focusedTrackIndex())),
  "track.showAll": editing(() => {
    // The view is switched first, so the edit is applied with the multi-track view already set.
    documentViewStore.setScoreViewMode("multi");
    scoreStore.apply(showAllTracksOnMultiTrack());
  }),

  "play.playPause": editing(app("playPause")),
  "play.fromStart": editing(app("playFromStart")),
  "play.fromCursor": editing(app("playFromCursor")),
  "play.loop": editing(() => playbackStore.toggleLoop()),
  "play.metronome": editing(() => playbackStore.toggleMetronome()),
  "play.countIn": editing(() => playbackStore.toggleCountIn()),
  "play.liveInput": editing(toggleLiveInput),
  "play.speed050": speed(0.5),
  "play.speed075": speed(0.75),
  "play.speed100": speed(1),
  "play.speed150": speed(1.5),
  "play.speed200": speed(2),

  "view.zoomIn": always(zoomBy(DISPLAY_SCALE_STEP)),
  "view.zoomOut": always(zoomBy(-DISPLAY_SCALE_STEP)),
  "view.zoomReset": always(() => uiSettingsStore.setDisplayScale(1)),
  "view.layoutPage": always(() => uiSettingsStore.setLayoutMode("page")),
  "view.layoutHorizontal": always(() => uiSettingsStore.setLayoutMode("horizontal")),
  "view.scoreSingle": editing(() => documentViewStore.setScoreViewMode("single")),
  "view.scoreMulti": editing(() => documentViewStore.setScoreViewMode("multi")),
  "view.scoreToggle": editing(app("toggleScoreView")),
  "view.nextBarIssue": editing(app("nextBarIssue")),
  "view.prevBarIssue": editing(app("prevBarIssue")),
  "view.toggleLeftPanel": always(() => uiSettingsStore.toggleTrackPanel()),
  "view.toggleInspector": always(() => uiSettingsStore.toggleInspector()),
  "view.togglePedalboard": always(app("togglePedalboard")),

  "app.settings": always(() => openDialog("settings", { tab: "general" })),
  "app.about": always(() => openDialog("about")),
  "help.shortcuts": always(() => openDialog("settings", { tab: "shortcuts" })),
  "help.licenses": always(() => openDialog("licenses")),
};

/**
 * Does what a menu says, of the window or of the score. While a dialog or another menu is open nothing
 * happens; in a text field, cut, copy, paste and undo are the field's own.
 */
export function runMenuAction(id: MenuActionId): void {
  // Comes before the dialog check, so that these commands still reach a text field inside an open
  // dialog. Outside text fields the same ids go on to the song.
  const native = NATIVE_EDIT_COMMANDS[id];
  if (native && isTextContext(document.activeElement)) {
    getIpcClient().edit.native(native);
    return;
  }
  // A context menu is recognised by its class in the page, so that class name is part of what
  // keeps actions back.
  if (isDialogOpen() || document.querySelector(".context-menu")) return;
  const action = actionFor(id);
  // An id found in no table, or one whose condition fails, is dropped without a message.
  if (action && isPossible(action)) action.run();
}

/**
 * The order decides: an id in MENU_COMMANDS or ADD_TRACK_PRESETS never gets as far as ACTIONS, so
 * an entry for it there would have no effect.
 */
function actionFor(id: MenuActionId): MenuAction | undefined {
  const createCommand = MENU_COMMANDS[id];
  // Edits and new tracks bring no condition along and always count as stopped. The command itself
  // is created only when it runs, after the condition has been checked.
  if (createCommand) return stopped(() => scoreStore.apply(createCommand()));
  const preset = ADD_TRACK_PRESETS[id];
  if (preset) return stopped(() => addPresetTrack(preset));
  return ACTIONS[id];
}

/**
 * On the start screen view.zoomIn passes and edit.copy doesn't; while a song plays, edit.copy
 * passes and edit.cut doesn't. The MIDI and audio exports pass during playback too, because
 * runAppAction then answers with a message instead of silence.
 */
function isPossible({ when }: MenuAction): boolean {
  if (when === "always") return true;
  // Has to precede the last test, which would let "editing" through with no document open.
  if (windowStore.getState().isStartScreen) return false;
  return when === "editing" || !playbackStore.getState().isPlaying;
}

/**
 * A function, so that each use gets the focus of that moment.
 */
const focusedTrackIndex = (): number => scoreStore.getState().selection.focus.trackIndex;
/**
 * Undefined when the model has no track at that index, so callers test it first.
 */
const focusedTrack = (): TrackModel | undefined => scoreStore.getState().model.tracks[focusedTrackIndex()];
