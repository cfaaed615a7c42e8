import {
  getIpcClient,
  isActionAllowed,
  MENU_ACTION_IDS,
  type MenuActionId,
  type NativeEditCommand,
} from "@quavrelle/bridge";
import {
  type BeatModel,
  type EditCommand,
  type EditState,
  getBeat,
  hasSystemBreak,
  isCollapsed,
  isStringNote,
  isStringsTrack,
  type MasterBarModel,
  type NoteModel,
  type NoteValue,
  remember,
  type ScoreViewMode,
  type Selection,
  type SongModel,
  type StringGraceNoteModel,
  type StringNoteModel,
  type SystemBreakScope,
  staffGroups,
  systemBreakScope,
  type TrackPresetId,
} from "@quavrelle/model";
import { audioInputStore, captureStore } from "../audio-input/index.ts";
import { commitFocusedField, isTextContext } from "../controls/index.ts";
import {
  addTrack,
  applyInputDots,
  applyInputDuration,
  applyInputStep,
  areTied,
  atInputDuration,
  bendEditorTarget,
  chordAtCursor,
  copy,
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
  enterRest,
  extractBeats,
  fillBarWithRests,
  hasInputDots,
  hideFocusedTrackOnMultiTrack,
  inSelectedBar,
  insertBar,
  insertBeat,
  insertBeatAfter,
  leadingNotes,
  moveTrack,
  paste,
  scoreStore,
  selectedBar,
  selectionNoteTargets,
  showAllTracksOnMultiTrack,
  shownTracks,
  startOfSelection,
  toggleAccent,
  toggleDead,
  toggleGhost,
  toggleGrace,
  toggleHammerPull,
  toggleLetRing,
  togglePalmMute,
  toggleRepeatEnd,
  toggleRepeatStart,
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
  type SequencePort,
  showError,
  TRACK_PRESET_LABEL_KEYS,
  trackLabel,
  uiSettingsStore,
  windowStore,
  withdrawError,
} from "../state/index.ts";
import { toggleBottomPanel } from "./bottom-panel-state.ts";
import { jumpToIssue, nextBarFillIssue, prevBarFillIssue } from "./jumps.ts";

/**
 * What decides whether an action is available, and whether it is on. Who asks about notes alone can leave out the rest:
 * what depends on it then reads as off.
 */
export interface ActionContext extends EditState {
  readonly isPlaying: boolean;
  readonly isLoopEnabled?: boolean;
  readonly scoreViewMode?: ScoreViewMode;
  /** That of the shown tracks. */
  readonly systemBreakScope?: SystemBreakScope;
}

/** What an action does in the window. Its name, its keys and when it is allowed at all stand in `bridge/actions.ts`. */
type ActionEntry = ActionState & (Edit | Task);

/** An action that makes an edit. */
interface Edit {
  readonly command: () => EditCommand;
  readonly run?: never;
}

/** An action that does something else, or more than one edit. */
interface Task {
  readonly run: () => unknown;
  readonly command?: never;
}

interface ActionState {
  /** What else must be there for it to do anything. */
  readonly isAvailable?: (context: ActionContext) => boolean;
  /** Whether menus check it. */
  readonly isOn?: (context: ActionContext) => boolean;
  /** What it does to the text instead while a text field has the focus. */
  readonly native?: NativeEditCommand;
}

/** One row for each action. */
const actionCatalog: Readonly<Record<MenuActionId, ActionEntry>> = {
  "note.deleteNote": { command: deleteNote },
  "note.deleteBeat": { command: deleteBeat },
  "note.insertRest": { command: () => atInputDuration(insertBeat) },
  "note.insertBeat": { command: () => atInputDuration(insertBeatAfter) },
  "note.durLonger": step("longer"),
  "note.durShorter": step("shorter"),
  "note.durWhole": noteValue("whole"),
  "note.durHalf": noteValue("half"),
  "note.durQuarter": noteValue("quarter"),
  "note.durEighth": noteValue("eighth"),
  "note.dur16": noteValue("sixteenth"),
  "note.dur32": noteValue("thirtySecond"),
  "note.dur64": noteValue("sixtyFourth"),
  "note.dot": dots(1),
  "note.doubleDot": dots(2),
  "note.tuplet": {
    run: () => openDialog("tuplet"),
    isOn: ofBeat((beat) => beat.tuplet !== undefined),
  },
  "note.rest": { command: enterRest, isOn: ofBeat((beat) => beat.isRest === true) },
  "note.tie": { command: toggleTie, isOn: areTied },
  "note.hammerPull": {
    command: toggleHammerPull,
    isOn: ofLeadingNotes((note) => note.hammerPullToNext === true),
  },
  "note.slide": { command: cycleSlide, isOn: ofLeadingNotes((note) => note.slide?.out !== undefined) },
  "note.vibrato": {
    command: () => toggleVibrato("slight"),
    isOn: ofNotes((note) => note.vibrato !== undefined),
  },
  "note.wideVibrato": { command: () => toggleVibrato("wide") },
  "note.bend": curve("bend", bendEditorTarget),
  "note.whammy": curve("whammy", whammyEditorTarget),
  "note.palmMute": { command: togglePalmMute, isOn: ofChord((note) => note.isPalmMute === true) },
  "note.letRing": { command: toggleLetRing, isOn: ofNotes((note) => note.isLetRing === true) },
  "note.dead": { command: toggleDead, isOn: ofNotes((note) => note.isDead === true) },
  "note.ghost": { command: toggleGhost, isOn: ofNotes((note) => note.isGhost === true) },
  "note.grace": { command: toggleGrace, isOn: ({ selection }) => selection.focus.isGrace === true },
  "note.accent": {
    command: () => toggleAccent("normal"),
    isOn: ofChord((note) => note.accent !== undefined),
  },
  "note.heavyAccent": { command: () => toggleAccent("heavy") },
  "note.tenuto": { command: () => toggleAccent("tenuto") },
  "note.staccato": { command: toggleStaccato, isOn: ofChord((note) => note.isStaccato === true) },
  "note.tapping": { command: toggleTapping, isOn: ofNotes((note) => note.isTapping === true) },
  "note.harmonic": { command: cycleHarmonic, isOn: ofStringNotes((note) => note.harmonic !== undefined) },
  "note.ornament": { command: cycleOrnament, isOn: ofNotes((note) => note.ornament !== undefined) },
  "note.dynamicsUp": { command: () => cycleDynamics(1) },
  "note.dynamicsDown": { command: () => cycleDynamics(-1) },
  "note.audioInput": { run: () => captureStore.toggle() },
  "note.tuner": { run: () => openDialog("tuner") },
  "note.calibrate": { run: onStrings(() => openDialog("calibration", { origin: "palette" })) },
  "note.record": { run: onStrings(() => openDialog("record")) },

  "beat.text": inspectorField("text"),
  "beat.chord": inspectorField("chordName"),
  "beat.lyrics": inspectorField("lyrics"),

  "bar.insert": { command: insertBar },
  "bar.delete": { command: deleteBar },
  "bar.fermata": { command: cycleFermata },
  "bar.section": { run: () => openDialog("section") },
  "bar.timeKey": { run: () => openDialog("timeKey") },
  "bar.fillRests": { command: fillBarWithRests },
  "bar.repeatStart": {
    command: () => inSelectedBar("first", toggleRepeatStart()),
    isOn: ofMasterBar("first", (bar) => bar.repeatStart === true),
  },
  "bar.repeatEnd": {
    command: () => inSelectedBar("last", toggleRepeatEnd()),
    isOn: ofMasterBar("last", (bar) => bar.repeatEnd !== undefined),
  },
  "bar.systemBreak": {
    command: () => toggleSystemBreak(shownSystemBreakScope()),
    isOn: ({ model, selection, systemBreakScope }) =>
      systemBreakScope !== undefined && hasSystemBreak(model, systemBreakScope, selection.focus.barIndex),
  },

  "edit.copy": { run: copy, isAvailable: hasBeatsToCopy, native: "copy" },
  "edit.cut": { run: cut, isAvailable: hasBeatsToCopy, native: "cut" },
  "edit.paste": { run: paste, native: "paste" },
  "edit.undo": { run: () => scoreStore.undo(), native: "undo" },
  "edit.redo": { run: () => scoreStore.redo(), native: "redo" },

  "file.new": { run: () => newDocument() },
  "file.open": { run: openFromDialog },
  "file.save": { run: saveToFile },
  "file.saveAs": { run: saveToNewFile },
  "file.exportGp": { run: exportGp },
  "file.exportPdf": { run: () => openDialog("pdf") },
  "file.exportMidi": { run: whenStopped(exportMidi) },
  "file.exportAudio": { run: whenStopped(exportAudio) },
  "file.print": { run: () => openDialog("pdf") },
  "file.close": { run: closeDocument },

  "play.playPause": withPlayer(playPause),
  "play.fromStart": withPlayer((player) => {
    player.stop();
    player.play();
  }),
  "play.fromCursor": withPlayer((player) => {
    const { selection } = scoreStore.getState();
    const { focus } = isCollapsed(selection) ? selection : startOfSelection(selection);
    if (player.seekToAddress(focus)) player.play();
    else showError(getTranslator().t("app.error.neverPlayed"));
  }),
  "play.loop": { run: playbackStore.toggleLoop, isOn: ({ isLoopEnabled }) => isLoopEnabled === true },
  "play.metronome": { run: playbackStore.toggleMetronome },
  "play.countIn": { run: playbackStore.toggleCountIn },
  "play.liveInput": { run: toggleLiveInput },
  "play.speed050": speed(0.5),
  "play.speed075": speed(0.75),
  "play.speed100": speed(1),
  "play.speed150": speed(1.5),
  "play.speed200": speed(2),

  "track.properties": { run: () => openDialog("trackProps", { trackIndex: focusedTrack() }) },
  "track.tuning": { run: onStrings(() => openDialog("tuning")) },
  "track.moveUp": { command: () => moveFocusedTrack(-1) },
  "track.moveDown": { command: () => moveFocusedTrack(1) },
  "track.delete": { run: () => askToDeleteTrack(focusedTrack()), isAvailable: hasSeveralInstruments },
  "track.hideFromMulti": {
    command: hideFocusedTrackOnMultiTrack,
    isAvailable: ({ scoreViewMode }) => scoreViewMode === "multi",
  },
  "track.showAll": {
    run: () => {
      documentViewStore.setScoreViewMode("multi");
      scoreStore.apply(showAllTracksOnMultiTrack());
    },
    isAvailable: ({ scoreViewMode, isPlaying, model }) =>
      scoreViewMode === "single" ||
      (!isPlaying && model.tracks.some((track) => track.isVisibleOnMultiTrack === false)),
  },
  "track.addStandard": newTrack("standard"),
  "track.addDropD": newTrack("dropD"),
  "track.addSevenString": newTrack("sevenString"),
  "track.addBass": newTrack("bass"),
  "track.addDrums": newTrack("drums"),
  "track.addPiano": newTrack("piano"),
  "track.addGrandPiano": newTrack("grandPiano"),

  "view.togglePedalboard": { run: toggleBottomPanel },
  "view.toggleLeftPanel": { run: uiSettingsStore.toggleTrackPanel },
  "view.toggleInspector": { run: uiSettingsStore.toggleInspector },
  "view.scoreSingle": {
    run: () => documentViewStore.setScoreViewMode("single"),
    isAvailable: ({ scoreViewMode }) => scoreViewMode === "multi",
  },
  "view.scoreMulti": {
    run: () => documentViewStore.setScoreViewMode("multi"),
    isAvailable: ({ scoreViewMode }) => scoreViewMode === "single",
  },
  "view.scoreToggle": { run: documentViewStore.toggleScoreViewMode },
  "view.nextBarIssue": { run: () => jumpToIssue(nextBarFillIssue) },
  "view.prevBarIssue": { run: () => jumpToIssue(prevBarFillIssue) },
  "view.layoutPage": { run: () => uiSettingsStore.setLayoutMode("page") },
  "view.layoutHorizontal": { run: () => uiSettingsStore.setLayoutMode("horizontal") },
  "view.zoomIn": { run: () => zoomBy(DISPLAY_SCALE_STEP) },
  "view.zoomOut": { run: () => zoomBy(-DISPLAY_SCALE_STEP) },
  "view.zoomReset": { run: () => uiSettingsStore.setDisplayScale(1) },

  "app.settings": { run: () => openDialog("settings", { tab: "general" }) },
  "app.about": { run: () => openDialog("about") },
  "help.shortcuts": { run: () => openDialog("settings", { tab: "shortcuts" }) },
  "help.licenses": { run: () => openDialog("licenses") },
};

/** The edits that actions make: the catalogue's column of commands. */
export const MENU_COMMANDS: Partial<Readonly<Record<MenuActionId, (() => EditCommand) | undefined>>> =
  Object.fromEntries(MENU_ACTION_IDS.map((id) => [id, actionCatalog[id].command]));

/**
 * Does what a menu, a key or a button asks for. While a dialog or another menu is open nothing happens; in a text
 * field, cut, copy, paste and undo are the field's own, and all others meet the song with the typed text in it. Gives what
 * the action does: a promise where that takes time.
 */
export function runAction(id: MenuActionId): unknown {
  const { command, run, native } = actionCatalog[id];
  if (native && isTextContext(document.activeElement)) {
    getIpcClient().edit.native(native);
    return;
  }
  if (isDialogOpen() || document.querySelector(".context-menu")) return;
  commitFocusedField();
  const isDocumentOpen = !windowStore.getState().isStartScreen;
  const { isPlaying } = playbackStore.getState();
  if (!isActionAllowed(id, { isDocumentOpen, isPlaying })) {
    // The menu bar looks the same without a song.
    if (!isDocumentOpen) showError(getTranslator().t("app.error.noSong"));
    return;
  }
  return command ? scoreStore.apply(command()) : run?.();
}

/** Whether the action would do something now. Edits are tried out for it; that changes nothing anywhere. */
export function isActionAvailable(id: MenuActionId, context: ActionContext): boolean {
  const { command, isAvailable } = actionCatalog[id];
  if (!isActionAllowed(id, context) || isAvailable?.(context) === false) return false;
  if (!command) return true;
  const tried = new Set([besideCursor(context.selection), context.selection]);
  return [...tried].some((selection) => command()({ ...context, selection }) !== null);
}

/** What has something to do in so many bars needn't be tried out on a whole track. */
const ENOUGH_BARS = 4;

/** The part of a selection at the cursor; the very same selection when it isn't long. */
function besideCursor(selection: Selection): Selection {
  const { anchor, focus } = selection;
  const distance = anchor.barIndex - focus.barIndex;
  if (Math.abs(distance) <= ENOUGH_BARS) return selection;
  const barIndex = focus.barIndex + Math.sign(distance) * ENOUGH_BARS;
  return { anchor: { ...anchor, barIndex, beatIndex: 0 }, focus };
}

/** Whether a menu shows the action as checked. */
export const isActionOn = (id: MenuActionId, context: ActionContext): boolean =>
  actionCatalog[id].isOn?.(context) ?? false;

/** Whose system breaks the score view shows, and changes. */
export const shownSystemBreakScope = (): SystemBreakScope =>
  systemBreakScope(scoreStore.getState().model, shownTracks());

/*
 * Rows that several actions share.
 */

function noteValue(value: NoteValue): ActionEntry {
  return {
    command: () => applyInputDuration(value),
    isOn: ofBeat((beat) => beat.duration === value),
  };
}

function step(direction: "longer" | "shorter"): ActionEntry {
  return { command: () => applyInputStep(direction) };
}

function dots(count: 1 | 2): ActionEntry {
  return {
    command: () => applyInputDots(count),
    isOn: (context) => hasInputDots(context, count),
  };
}

/** The editor of a curve, which needs something under the cursor that can have one. */
function curve(
  name: "bend" | "whammy",
  targetOf: (song: SongModel, selection: Selection) => { readonly common: object | null } | null,
): ActionEntry {
  return {
    run: () => {
      const { model, selection } = scoreStore.getState();
      if (targetOf(model, selection)) openDialog(name);
    },
    isAvailable: ({ model, selection }) => targetOf(model, selection) !== null,
    isOn: ({ model, selection }) => (targetOf(model, selection)?.common ?? null) !== null,
  };
}

/** A text at the beat, which is written in the inspector. */
function inspectorField(field: "text" | "chordName" | "lyrics"): ActionEntry {
  return {
    run: () => uiSettingsStore.requestInspectorFocus(field),
    isAvailable: hasBeat,
  };
}

/** Something for the player. It comes a moment after the document, and then does what it was asked for last. */
function withPlayer(run: (player: SequencePort) => void): ActionEntry {
  return {
    run: () => {
      withdrawError(getTranslator().t("app.error.neverPlayed"));
      const { sequencePort } = windowStore.getState();
      if (sequencePort) run(sequencePort);
      else whenPlayerComes(run);
    },
  };
}

function playPause(player: SequencePort): void {
  player.playPause();
}

/** Takes back what the player shall do when it comes; null when it shall do nothing. */
let takeBack: (() => void) | null = null;

/** Asked to play and then to pause before it is there, the player does neither. */
function whenPlayerComes(run: (player: SequencePort) => void): void {
  const isPause = takeBack !== null && run === playPause;
  takeBack?.();
  if (isPause) return;
  const end = windowStore.subscribe(({ isStartScreen, sequencePort }) => {
    if (!sequencePort && !isStartScreen) return;
    takeBack?.();
    if (sequencePort) run(sequencePort);
  });
  takeBack = () => {
    end();
    takeBack = null;
  };
}

function speed(factor: number): ActionEntry {
  return { run: () => playbackStore.setPlaybackSpeed(factor) };
}

/** Adds a track of this kind, named in the user's language. */
function newTrack(preset: TrackPresetId): ActionEntry {
  const name = () => getTranslator().t(TRACK_PRESET_LABEL_KEYS[preset]);
  return { run: () => scoreStore.apply(addTrack(preset, name())) };
}

/*
 * When an action is on.
 */

type OnState = (context: ActionContext) => boolean;

function ofBeat(test: (beat: BeatModel) => boolean): OnState {
  return ({ model, selection }) => {
    const beat = getBeat(model, selection.focus);
    return beat !== undefined && test(beat);
  };
}

function ofMasterBar(which: "first" | "last", test: (masterBar: MasterBarModel) => boolean): OnState {
  return ({ model, selection }) => {
    const masterBar = model.masterBars[selectedBar(which, selection).barIndex];
    return masterBar !== undefined && test(masterBar);
  };
}

/** True of all the notes that an edit would change, and of at least one. */
function ofNotes(test: (note: NoteModel) => boolean): OnState {
  return ({ model, selection }) => areAll(targetsOf(selection)(model), test);
}

/** As `ofNotes`, for what is drawn once for a chord: with the cursor on a note, true of any in its chord. */
function ofChord(test: (note: NoteModel) => boolean): OnState {
  return (context) => chordAtCursor(context)?.some(test) ?? ofNotes(test)(context);
}

function ofStringNotes(test: (note: NoteModel) => boolean): OnState {
  return ({ model, selection }) => areAll(targetsOf(selection)(model).filter(isStringNote), test);
}

/** Asked by each button and entry that is drawn for the selection. */
const targetsOf = remember((selection: Selection) =>
  remember((model: SongModel) => selectionNoteTargets(model, selection)),
);

function ofLeadingNotes(test: (note: StringNoteModel | StringGraceNoteModel) => boolean): OnState {
  return (context) => areAll(leadingNotes(context), test);
}

function areAll<Note>(notes: readonly Note[], test: (note: Note) => boolean): boolean {
  return notes.length > 0 && notes.every(test);
}

/*
 * What actions do, where that takes more than a line.
 */

function focusedTrack(): number {
  return scoreStore.getState().selection.focus.trackIndex;
}

function moveFocusedTrack(step: 1 | -1): EditCommand {
  return (state) => moveTrack(state.selection.focus.trackIndex, step)(state);
}

/** Whether a guitar, a bass or the like is under the cursor. */
export function isOnStrings(): boolean {
  const track = scoreStore.getState().model.tracks[focusedTrack()];
  return track !== undefined && isStringsTrack(track);
}

/** For what needs one. */
function onStrings(run: () => void): () => void {
  return () => {
    if (isOnStrings()) run();
  };
}

function hasBeat({ model, selection }: EditState): boolean {
  return getBeat(model, selection.focus) !== undefined;
}

function hasBeatsToCopy({ model, selection }: EditState): boolean {
  return extractBeats(model, selection) !== null;
}

function whenStopped(run: () => Promise<void>): () => void {
  return () => {
    if (playbackStore.getState().isPlaying) showError(getTranslator().t("app.error.exportWhilePlaying"));
    else void run();
  };
}

function toggleLiveInput(): void {
  const { isEnabled, isLiveOn } = audioInputStore.getState();
  if (!isEnabled) openDialog("settings", { tab: "audio" });
  else if (isLiveOn) audioInputStore.setLiveOn(false);
  else audioInputStore.requestLiveOn();
}

function zoomBy(step: number): void {
  uiSettingsStore.setDisplayScale(uiSettingsStore.getState().displayScale + step);
}

/** Asks whether to delete the track's instrument. A song keeps its last one. */
export function askToDeleteTrack(trackIndex: number): void {
  const { model } = scoreStore.getState();
  const track = model.tracks[trackIndex];
  if (!track || !hasSeveralInstruments({ model })) return;
  openDialog("deleteTrack", { trackIndex, name: trackLabel(getTranslator(), track, trackIndex) });
}

function hasSeveralInstruments({ model }: Pick<EditState, "model">): boolean {
  return staffGroups(model).length > 1;
}
