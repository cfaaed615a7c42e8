import { getIpcClient, isActionAllowed, type MenuActionId, type NativeEditCommand } from "@quavrelle/bridge";
import {
  type BeatModel,
  type EditCommand,
  type EditState,
  fillBarWithRests,
  getBeat,
  hasSystemBreak,
  isStringNote,
  isStringsTrack,
  type MasterBarModel,
  type NoteModel,
  type NoteValue,
  type ScoreViewMode,
  type SystemBreakScope,
  systemBreakScope,
  type TrackModel,
  type TrackPresetId,
} from "@quavrelle/model";
import { audioInputStore, captureStore } from "../audio-input/index.ts";
import { commitFocusedField, isTextContext } from "../controls/index.ts";
import {
  applyInputDuration,
  bendEditorTarget,
  changeDuration,
  copy,
  currentInputDuration,
  cut,
  cycleDynamics,
  cycleFermata,
  cycleHarmonic,
  cycleOrnament,
  cycleSlide,
  deleteBar,
  deleteBeat,
  deleteNote,
  documentViewStore,
  extractBeats,
  hideFocusedTrackOnMultiTrack,
  insertBar,
  insertBeat,
  insertBeatAfter,
  moveTrack,
  paste,
  scoreStore,
  selectionNoteTargets,
  setDuration,
  showAllTracksOnMultiTrack,
  shownTracks,
  toggleAccent,
  toggleDead,
  toggleDot,
  toggleDoubleDot,
  toggleGhost,
  toggleGrace,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleRepeatEnd,
  toggleRepeatStart,
  toggleRest,
  toggleStaccato,
  toggleSystemBreak,
  toggleTapping,
  toggleTie,
  toggleVibrato,
  whammyEditorTarget,
} from "../editing/index.ts";
import {
  closeDocument,
  exportAudio,
  exportGp,
  exportMidi,
  newDocument,
  openFromDialog,
  saveToFile,
  saveToNewFile,
} from "../files/index.ts";
import {
  DISPLAY_SCALE_STEP,
  getTranslator,
  isDialogOpen,
  openDialog,
  playbackStore,
  showError,
  uiSettingsStore,
  windowStore,
} from "../state/index.ts";
import {
  addPresetTrack,
  askToDeleteTrack,
  jumpToAddress,
  nextBarFillIssue,
  playFromCursor,
  playFromStart,
  playPause,
  prevBarFillIssue,
  toggleBottomPanel,
} from "./window-steps.tsx";

/** What decides whether an action is available, and whether it is on. */
export interface ActionContext extends EditState {
  readonly isPlaying: boolean;
  readonly isLoopEnabled: boolean;
  readonly scoreViewMode: ScoreViewMode;
  /** That of the shown tracks. */
  readonly systemBreakScope: SystemBreakScope;
}

/** The actions that choose a note value, longest first. */
export const NOTE_VALUE_ACTIONS: readonly { readonly id: MenuActionId; readonly value: NoteValue }[] = [
  { id: "note.durWhole", value: "whole" },
  { id: "note.durHalf", value: "half" },
  { id: "note.durQuarter", value: "quarter" },
  { id: "note.durEighth", value: "eighth" },
  { id: "note.dur16", value: "sixteenth" },
  { id: "note.dur32", value: "thirtySecond" },
  { id: "note.dur64", value: "sixtyFourth" },
];

/**
 * The edits that actions make. Each is made anew when its action runs, as some read, or set, the length of the
 * next note.
 */
export const MENU_COMMANDS: Partial<Readonly<Record<MenuActionId, () => EditCommand>>> = {
  ...Object.fromEntries(NOTE_VALUE_ACTIONS.map(({ id, value }) => [id, () => applyInputDuration(value)])),
  "note.durLonger": () => changeDuration("longer"),
  "note.durShorter": () => changeDuration("shorter"),
  "note.dot": toggleDot,
  "note.doubleDot": toggleDoubleDot,
  "note.rest": toggleRest,
  "note.deleteNote": deleteNote,
  "note.deleteBeat": deleteBeat,
  "note.insertRest": () => insertBeat(currentInputDuration()),
  "note.insertBeat": () => insertBeatAfter(currentInputDuration()),
  "note.tie": toggleTie,
  "note.hammerPull": toggleHammerPull,
  "note.slide": cycleSlide,
  "note.vibrato": () => toggleVibrato("slight"),
  "note.wideVibrato": () => toggleVibrato("wide"),
  "note.palmMute": togglePalmMute,
  "note.letRing": toggleLetRing,
  "note.dead": toggleDead,
  "note.ghost": toggleGhost,
  "note.grace": toggleGrace,
  "note.accent": () => toggleAccent("normal"),
  "note.heavyAccent": () => toggleAccent("heavy"),
  "note.tenuto": () => toggleAccent("tenuto"),
  "note.staccato": toggleStaccato,
  "note.tapping": toggleTapping,
  "note.harmonic": cycleHarmonic,
  "note.ornament": cycleOrnament,
  "note.dynamicsUp": () => cycleDynamics(1),
  "note.dynamicsDown": () => cycleDynamics(-1),
  "bar.insert": insertBar,
  "bar.delete": deleteBar,
  "bar.fermata": cycleFermata,
  "bar.repeatStart": toggleRepeatStart,
  "bar.repeatEnd": toggleRepeatEnd,
  "bar.fillRests": fillBarWithRests,
  "track.hideFromMulti": hideFocusedTrackOnMultiTrack,
};

type Rule = (context: ActionContext) => boolean;

const canCopy: Rule = ({ model, selection }) => extractBeats(model, selection) !== null;
const hasBeat: Rule = ({ model, selection }) => getBeat(model, selection.focus) !== undefined;

/** What the song must have for the actions that don't edit by a command of their own. */
const RULES: Partial<Readonly<Record<MenuActionId, Rule>>> = {
  "edit.cut": canCopy,
  "edit.copy": canCopy,
  "note.bend": ({ model, selection }) => bendEditorTarget(model, selection) !== null,
  "note.whammy": ({ model, selection }) => whammyEditorTarget(model, selection) !== null,
  "bar.systemBreak": (context) => toggleSystemBreak(context.systemBreakScope)(context) !== null,
  "beat.text": hasBeat,
  "beat.chord": hasBeat,
  "beat.lyrics": hasBeat,
  "view.scoreSingle": ({ scoreViewMode }) => scoreViewMode === "multi",
  "view.scoreMulti": ({ scoreViewMode }) => scoreViewMode === "single",
  "track.showAll": ({ scoreViewMode, isPlaying, model }) =>
    scoreViewMode === "single" ||
    (!isPlaying && model.tracks.some((track) => track.isVisibleOnMultiTrack === false)),
};

/** Whether the action would do something now. Edits are tried out for it; that changes nothing anywhere. */
export function isActionAvailable(id: MenuActionId, context: ActionContext): boolean {
  if (!isActionAllowed(id, context)) return false;
  const trial = trialCommand(id);
  if (!trial) return RULES[id]?.(context) ?? true;
  if (id === "track.hideFromMulti" && context.scoreViewMode !== "multi") return false;
  return trial({ model: context.model, selection: context.selection }) !== null;
}

/** The action's edit, without the length that choosing a note value sets for the next note. */
function trialCommand(id: MenuActionId): EditCommand | undefined {
  const noteValue = NOTE_VALUE_ACTIONS.find((action) => action.id === id);
  return noteValue ? setDuration(noteValue.value) : MENU_COMMANDS[id]?.();
}

/*
 * What menu actions mean to the application, where that is more than their name says.
 */

/** The kind of track that an action adds. */
const ADD_TRACK_PRESETS: Partial<Readonly<Record<MenuActionId, TrackPresetId>>> = {
  "track.addStandard": "standard",
  "track.addDropD": "dropD",
  "track.addSevenString": "sevenString",
  "track.addBass": "bass",
  "track.addDrums": "drums",
  "track.addPiano": "piano",
  "track.addGrandPiano": "grandPiano",
};

/** What an action does to the text instead while a text field has the focus. */
const NATIVE_EDIT_COMMANDS: Partial<Readonly<Record<MenuActionId, NativeEditCommand>>> = {
  "edit.undo": "undo",
  "edit.redo": "redo",
  "edit.cut": "cut",
  "edit.copy": "copy",
  "edit.paste": "paste",
};

/** Without the loop switch and a scope, looping and system breaks read as off. */
type OnStateContext = EditState & Partial<ActionContext>;

type RuleOfOnState = (context: OnStateContext) => boolean;

const ofBeat =
  (test: (beat: BeatModel) => boolean): RuleOfOnState =>
  ({ model, selection }) => {
    const beat = getBeat(model, selection.focus);
    return beat !== undefined && test(beat);
  };

const ofMasterBar =
  (test: (masterBar: MasterBarModel) => boolean): RuleOfOnState =>
  ({ model, selection }) => {
    const masterBar = model.masterBars[selection.focus.barIndex];
    return masterBar !== undefined && test(masterBar);
  };

const areAll = (notes: readonly NoteModel[], test: (note: NoteModel) => boolean): boolean =>
  notes.length > 0 && notes.every(test);

/** True of all the notes that an edit would change, and of at least one. */
const ofNotes =
  (test: (note: NoteModel) => boolean): RuleOfOnState =>
  ({ model, selection }) =>
    areAll(selectionNoteTargets(model, selection), test);

const ofStringNotes =
  (test: (note: NoteModel) => boolean): RuleOfOnState =>
  ({ model, selection }) =>
    areAll(selectionNoteTargets(model, selection).filter(isStringNote), test);

const RULESOfOnState: Partial<Readonly<Record<MenuActionId, RuleOfOnState>>> = {
  ...Object.fromEntries(
    NOTE_VALUE_ACTIONS.map(({ id, value }) => [id, ofBeat((beat) => beat.duration === value)]),
  ),
  "note.dot": ofBeat((beat) => beat.dots === 1),
  "note.doubleDot": ofBeat((beat) => beat.dots === 2),
  "note.tuplet": ofBeat((beat) => beat.tuplet !== undefined),
  "note.rest": ofBeat((beat) => beat.isRest === true),
  "note.grace": ({ selection }) => selection.focus.isGrace === true,

  "note.tie": ofNotes((note) => note.tiedToPrevious === true),
  "note.hammerPull": ofStringNotes((note) => note.hammerPullToNext === true),
  "note.slide": ofStringNotes((note) => note.slide?.out !== undefined),
  "note.vibrato": ofNotes((note) => note.vibrato !== undefined),
  "note.bend": ({ model, selection }) => bendEditorTarget(model, selection)?.bend !== undefined,
  "note.whammy": ({ model, selection }) => whammyEditorTarget(model, selection)?.whammy !== undefined,
  "note.palmMute": ofNotes((note) => note.isPalmMute === true),
  "note.letRing": ofNotes((note) => note.isLetRing === true),
  "note.dead": ofNotes((note) => note.isDead === true),
  "note.ghost": ofNotes((note) => note.isGhost === true),
  "note.staccato": ofNotes((note) => note.isStaccato === true),
  "note.tapping": ofNotes((note) => note.isTapping === true),
  "note.accent": ofNotes((note) => note.accent !== undefined),
  "note.harmonic": ofStringNotes((note) => note.harmonic !== undefined),
  "note.ornament": ofNotes((note) => note.ornament !== undefined),

  "bar.repeatStart": ofMasterBar((bar) => bar.repeatStart === true),
  "bar.repeatEnd": ofMasterBar((bar) => bar.repeatEnd !== undefined),
  "bar.systemBreak": ({ model, selection, systemBreakScope }) =>
    systemBreakScope !== undefined && hasSystemBreak(model, systemBreakScope, selection.focus.barIndex),
  "play.loop": ({ isLoopEnabled }) => isLoopEnabled === true,
};

/** Whether a menu shows the action as checked. */
export const isActionOn = (id: MenuActionId, context: OnStateContext): boolean =>
  RULESOfOnState[id]?.(context) ?? false;

/** Whose system breaks the score view shows, and changes. */
export const shownSystemBreakScope = (): SystemBreakScope =>
  systemBreakScope(scoreStore.getState().model, shownTracks());

const zoomBy = (step: number) => () =>
  uiSettingsStore.setDisplayScale(uiSettingsStore.getState().displayScale + step);
const speed = (factor: number) => () => playbackStore.setPlaybackSpeed(factor);
const inspect = (field: "text" | "chordName" | "lyrics") => () =>
  uiSettingsStore.requestInspectorFocus(field);
/** For what needs a guitar, a bass or the like under the cursor. */
const onStrings = (run: () => void) => () => {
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
    if (bendEditorTarget(model, selection)) openDialog("bend");
  },
  "note.whammy": () => {
    const { model, selection } = scoreStore.getState();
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
  const native = NATIVE_EDIT_COMMANDS[id];
  if (native && isTextContext(document.activeElement)) {
    getIpcClient().edit.native(native);
    return;
  }
  if (isDialogOpen() || document.querySelector(".context-menu")) return;
  commitFocusedField();
  const isDocumentOpen = !windowStore.getState().isStartScreen;
  const { isPlaying } = playbackStore.getState();
  if (isActionAllowed(id, { isDocumentOpen, isPlaying })) effectOf(id)?.();
}

function effectOf(id: MenuActionId): (() => unknown) | undefined {
  const createCommand = MENU_COMMANDS[id];
  if (createCommand) return () => scoreStore.apply(createCommand());
  const preset = ADD_TRACK_PRESETS[id];
  if (preset) return () => addPresetTrack(preset);
  return EFFECTS[id];
}

const focusedTrackIndex = (): number => scoreStore.getState().selection.focus.trackIndex;
const focusedTrack = (): TrackModel | undefined => scoreStore.getState().model.tracks[focusedTrackIndex()];

function toggleLiveInput(): void {
  const { isEnabled, isLiveOn } = audioInputStore.getState();
  if (!isEnabled) openDialog("settings", { tab: "audio" });
  else if (isLiveOn) audioInputStore.setLiveOn(false);
  else audioInputStore.requestLiveOn();
}

function whenStopped(run: () => Promise<void>): void {
  if (playbackStore.getState().isPlaying) showError(getTranslator().t("app.error.exportWhilePlaying"));
  else void run();
}

function jumpToIssue(find: typeof nextBarFillIssue): void {
  const { model, selection } = scoreStore.getState();
  const address = find(model, selection.focus);
  if (address) jumpToAddress(address);
}
