import {
  beatStarts,
  type ConversionWarning,
  type CursorPosition,
  clampSelection,
  createPresetSong,
  DEFAULT_DOCUMENT_VIEW,
  type DocumentView,
  type EditCommand,
  groupMemberIndexes,
  initialSelection,
  isSameValue,
  onPlayedString,
  type ScoreViewMode,
  type Selection,
  type SongChange,
  type SongModel,
  selectionAfter,
  trackAfter,
  voiceAt,
  type WrittenLength,
} from "@quavrelle/model";
import {
  createPageStore,
  type PageStore,
  type PlaybackStore,
  playbackStore,
  uiSettingsStore,
} from "../state/index.ts";
import { documentKeyForPath, newDocumentKey } from "./document-key.ts";
import { type FinishedEdit, finishEdit, keptSelection } from "./finish/finish.ts";
import type { ReflowOptions } from "./finish/reflow.ts";
import { type EditGroup, type HistoryEntry, recordStep, type TrackMixes, travel } from "./history.ts";
import { followedLength, inputLengthOf, noteLengthAt } from "./input-length.ts";

export interface ScoreFields {
  readonly model: SongModel;
  readonly selection: Selection;
  /** How long the next entered note is. */
  readonly inputLength: WrittenLength;
  /** The user has chosen where the cursor stands, or written there: it isn't merely where a client's edit took it. */
  readonly isCursorPlaced: boolean;
  /** An AI client made the last change, not the user. */
  readonly isByClient: boolean;
  /**
   * What the last edit, undo or redo moved, one after the other. Whoever holds a place in the song takes it along
   * with `placeAfter` each time that `model` changes.
   */
  readonly changes: readonly SongChange[];
  /** Oldest first, as is `redoStack`. */
  readonly undoStack: readonly HistoryEntry[];
  readonly redoStack: readonly HistoryEntry[];
  /** Null for a document that was never saved as a native file. */
  readonly filePath: string | null;
  readonly dirty: boolean;
  readonly importWarnings: readonly ConversionWarning[];
  /** The bytes of an opened .gp file, which its export writes over. */
  readonly gpSeed: Uint8Array | null;
  /** The name under which the document's autosave is kept. */
  readonly documentKey: string;
  /**
   * Grows by one with every `replaceDocument`. Whoever waits for something (a dialog, a write)
   * compares it afterwards: when it differs, the document that was meant is gone.
   */
  readonly documentInstance: number;
  /**
   * Grows with it when another song comes. A revised one has the same tracks and bars: whoever holds a place in the song
   * stays there.
   */
  readonly songInstance: number;
}

interface ScoreActions {
  /** Installs another document without a way back. The playback and view stores start afresh with it. */
  replaceDocument(song: SongModel, options?: ReplaceOptions): void;
  /**
   * Records a finished save. The document stays dirty when it has changed since.
   * Call it through `saveOpenDocument` of the files room, which knows whether the document is still open.
   */
  markSaved(filePath: string, hasChangedSince?: boolean): void;
  markDirty(): void;
  /**
   * Runs one edit and tells whether the song changed. False during playback and when the command does not apply: then
   * nothing changed at all. One that only selects something or chooses a length for the next note makes no step.
   *
   * Edits with the same `coalesceKey` make one undo step while `now` grows by no more than half a second.
   * While dragging, pass the time when the drag began, and the whole drag is one step.
   */
  apply(command: EditCommand, now?: number, options?: EditOptions): boolean;
  /** What the edit would make of the song, or null when it does not apply. Nothing changes. */
  tryOut(command: EditCommand, options?: EditOptions): FinishedEdit | null;
  /** Makes one undo step of every edit applied while `run` runs; `run` must not wait for anything. */
  group(run: () => void): void;
  /** Does nothing during playback or without a step; throws inside `group`. So does `redo`. */
  undo(options?: StepOptions): void;
  redo(options?: StepOptions): void;
  /** Stores the selection, clamped into the song; a cursor that comes to a beat does so by `onPlayedString`. */
  setSelection(selection: Selection): void;
}

interface StepOptions {
  /** The selection stays with its beats, unless they are gone. */
  readonly keepsSelection?: boolean;
  /** The step is an AI client's, not the user's. */
  readonly isByClient?: boolean;
}

interface EditOptions extends StepOptions {
  readonly reflow?: ReflowOptions;
}

export interface ReplaceOptions {
  readonly filePath?: string | null;
  readonly dirty?: boolean;
  readonly importWarnings?: readonly ConversionWarning[];
  readonly gpSeed?: Uint8Array | null;
  readonly documentKey?: string;
  /** How the document was looked at when it was saved. */
  readonly view?: DocumentView | null;
  /**
   * It is the open song, which somebody else has changed, with the same tracks and as many bars: the user goes on in it with
   * the same cursor, note length, mixer and view.
   */
  readonly isRevised?: boolean;
}

interface DocumentViewActions {
  setScoreViewMode(mode: ScoreViewMode): void;
  toggleScoreViewMode(): void;
  /** Takes the view that came with a document, or the default one. */
  resetForDocument(view?: DocumentView | null): void;
  /** The view as it is written into the document's file. */
  snapshot(): DocumentView;
}

/** How the open document is looked at; saved in its file. */
type DocumentViewStore = PageStore<DocumentView, DocumentViewActions>;

/** The document window's document view store. */
export const documentViewStore = createPageStore<DocumentView, DocumentViewActions>(
  DEFAULT_DOCUMENT_VIEW,
  ({ getState, setState }) => ({
    setScoreViewMode: (scoreViewMode) => setState({ scoreViewMode }),
    toggleScoreViewMode: () =>
      setState(({ scoreViewMode }) => ({ scoreViewMode: scoreViewMode === "single" ? "multi" : "single" })),
    resetForDocument: (view) => setState(view ?? DEFAULT_DOCUMENT_VIEW),
    snapshot: () => ({ scoreViewMode: getState().scoreViewMode }),
  }),
);

/** The song behind the start screen, where AI clients can begin. It has no title: the window calls it untitled. */
export const createStartSong = (): SongModel =>
  createPresetSong("standard", { title: "", trackName: "Guitar" });

/** The open song with its selection, history and file: the one owner of the document. */
type ScoreStore = PageStore<ScoreFields, ScoreActions>;

/** The document window's score store. */
export const scoreStore = createScoreStore(playbackStore, documentViewStore);

/**
 * A score store that refuses edits while `playback` runs, keeps its mixer in line with the tracks, and starts both
 * other stores afresh with every document.
 */
export function createScoreStore(playback: PlaybackStore, documentView?: DocumentViewStore): ScoreStore {
  return createPageStore<ScoreFields, ScoreActions>(
    { ...documentFields(createStartSong()), documentInstance: 0, songInstance: 0 },
    ({ getState, setState }) => {
      let group: EditGroup | null = null;

      /** Changes the song in one step; the mixer follows, and tracks that come back have their mix again. */
      const changeSong = (
        changed: Partial<ScoreFields> & Pick<ScoreFields, "model" | "changes">,
        mixes?: TrackMixes,
      ) => {
        setState({ ...changed, dirty: true });
        followMixerToTracks(playback, changed, mixes);
      };

      const goTo = (action: "undo" | "redo", options: StepOptions = {}) => {
        if (group) throw new Error(`scoreStore.${action} cannot run inside scoreStore.group`);
        const state = getState();
        const { undoStack, redoStack } = state;
        const isUndo = action === "undo";
        const [from, to] = isUndo ? [undoStack, redoStack] : [redoStack, undoStack];
        const step = travel(state, from, to, (changes) => mixesOfGone(playback, state.model, changes));
        if (!step || playback.getState().isPlaying) return;
        const stacks = { undoStack: isUndo ? step.from : step.to, redoStack: isUndo ? step.to : step.from };
        const kept = keptSelection(state, step.state.changes);
        const cursor = cursorBehind(state, { ...step.state, kept }, options);
        changeSong({ ...step.state, ...stacks, ...cursor }, step.mixes);
      };

      const tryOut = (command: EditCommand, options: EditOptions = {}) =>
        finishEdit(getState(), command, options.reflow ?? reflowOptionsFromSettings());

      return {
        tryOut,
        replaceDocument: (song, options) => {
          // What follows in an open group belongs to the new document and must not lead back to the old one.
          group = null;
          const before = getState();
          const document = {
            ...documentFields(song, options),
            documentInstance: before.documentInstance + 1,
          };
          if (options?.isRevised) {
            const { inputLength, isCursorPlaced } = before;
            const followed = selectionInRevision(before.selection, before.model, song);
            const hasMoved = followed.focus.beatIndex >= 0 && !isSameValue(followed, before.selection);
            const selection = withinSong(song, hasMoved ? followed : before.selection);
            playback.followSong(before.model, song);
            setState({ ...document, selection, inputLength, isCursorPlaced, isByClient: true });
            return;
          }
          playback.resetForDocument(song);
          documentView?.resetForDocument(options?.view);
          setState({ ...document, songInstance: before.songInstance + 1 });
        },
        markSaved: (filePath, hasChangedSince = false) =>
          setState({ filePath, documentKey: documentKeyForPath(filePath), dirty: hasChangedSince }),
        markDirty: () => setState({ dirty: true }),
        apply: (command, now = Date.now(), options = {}) => {
          if (playback.getState().isPlaying) return false;
          const state = getState();
          const edit = tryOut(command, options);
          if (!edit) return false;
          const { model, changes } = edit;
          const cursor = cursorBehind(state, edit, options);
          if (model === state.model) {
            setState(cursor);
            return false;
          }
          const mixes = mixesOfGone(playback, state.model, changes);
          const step = { ...edit, at: now, mixes, isByClient: options.isByClient === true };
          changeSong({
            model,
            ...cursor,
            changes,
            undoStack: recordStep(state, model, step, group),
            redoStack: [],
          });
          return true;
        },
        group: (run) => {
          if (group) return run();
          const { model, selection, inputLength } = getState();
          group = { start: { model, selection, inputLength }, hasStep: false };
          try {
            run();
          } finally {
            group = null;
          }
        },
        undo: (options) => goTo("undo", options),
        redo: (options) => goTo("redo", options),
        setSelection: (selection) =>
          setState((state) => {
            const played = onPlayedString(state.model, selection, state.selection);
            return cursorBehind(state, { model: state.model, selection: played, kept: null });
          }),
      };
    },
  );
}

function documentFields(
  song: SongModel,
  { filePath = null, dirty = false, importWarnings = [], gpSeed = null, documentKey }: ReplaceOptions = {},
): Omit<ScoreFields, "documentInstance" | "songInstance"> {
  const selection = initialSelection(song);
  return {
    model: song,
    selection,
    inputLength: noteLengthAt({ model: song, selection }) ?? inputLengthOf({}),
    isCursorPlaced: false,
    isByClient: false,
    changes: [],
    undoStack: [],
    redoStack: [],
    filePath,
    dirty,
    importWarnings,
    gpSeed,
    documentKey: documentKey ?? (filePath === null ? newDocumentKey() : documentKeyForPath(filePath)),
  };
}

/** What the user's settings ask of bars that an edit made too long or too short. */
function reflowOptionsFromSettings(): ReflowOptions {
  const { isAutoReflowEnabled, isRestFillEnabled } = uiSettingsStore.getState();
  return { pushOverflow: isAutoReflowEnabled, fillShortage: isRestFillEnabled };
}

/** Where the cursor stands after a step, with the length of a note there: as that asks for, or as before it. */
function cursorBehind(
  before: ScoreFields,
  step: Pick<FinishedEdit, "model" | "selection" | "inputLength" | "kept">,
  { keepsSelection = false, isByClient = false }: StepOptions = {},
): Pick<ScoreFields, "selection" | "inputLength" | "isCursorPlaced" | "isByClient"> {
  const { model, kept } = step;
  if (keepsSelection && kept)
    return {
      selection: withinSong(model, kept),
      inputLength: before.inputLength,
      isCursorPlaced: before.isCursorPlaced,
      isByClient,
    };
  const selection = withinSong(model, step.selection);
  const inputLength = step.inputLength ?? followedLength(before, { model, selection });
  return { selection, inputLength, isCursorPlaced: !isByClient, isByClient };
}

/** Where a selection stands after a step, as `selectionAfter` tells, also when somebody else has revised the song. */
export const selectionBehind = (selection: Selection, now: ScoreFields, before: ScoreFields): Selection =>
  now.documentInstance === before.documentInstance
    ? selectionAfter(now.changes, selection)
    : selectionInRevision(selection, before.model, now.model);

/** Each end goes with the beat that begins when its own did. An index of −1 says that there is none. */
function selectionInRevision({ anchor, focus }: Selection, before: SongModel, song: SongModel): Selection {
  const follow = (place: CursorPosition): CursorPosition => {
    const [old, now] = [before, song].map((model) => beatStarts(voiceAt(model, place) ?? { beats: [] }));
    return { ...place, beatIndex: now!.indexOf(old![place.beatIndex]!) };
  };
  const [start, end] = [follow(anchor), follow(focus)];
  return { anchor: start.beatIndex < 0 ? end : start, focus: end };
}

/** The selection clamped into the song; the very same one when it fits. */
function withinSong(song: SongModel, selection: Selection): Selection {
  const clamped = clampSelection(song, selection);
  return isSameValue(clamped, selection) ? selection : clamped;
}

/** How the tracks are mixed that the changes take away. */
const mixesOfGone = (
  playback: PlaybackStore,
  { tracks }: SongModel,
  changes: readonly SongChange[],
): TrackMixes =>
  new Map(
    moveTracks(changes)
      ? tracks.flatMap((track, index) =>
          placeOfTrack(changes, index) < 0 ? [[track, playback.trackMix(index)]] : [],
        )
      : [],
  );

const moveTracks = (changes: readonly SongChange[]): boolean => changes.some((change) => change.tracks);

const placeOfTrack = (changes: readonly SongChange[], index: number): number =>
  changes.reduce((at, change) => trackAfter(change, at), index);

/** Mute, solo and tone stay with their tracks, and come back with them. */
function followMixerToTracks(
  playback: PlaybackStore,
  { model, changes }: Pick<ScoreFields, "model" | "changes">,
  mixes?: TrackMixes,
): void {
  if (!moveTracks(changes)) return;
  playback.remapTracks((index) => placeOfTrack(changes, index));
  model.tracks.forEach((track, index) => {
    const mix = mixes?.get(track);
    if (mix) playback.setTrackMix(index, mix);
  });
}

/**
 * Keeps a selection with its beats while others edit the song, for whoever comes back to it later. The function that
 * lets go of it says where it is by then; a beat that is gone has the index −1.
 */
export function holdSelection(selection: Selection): () => Selection {
  let held = selection;
  const leave = scoreStore.subscribe((now, before) => {
    if (now.model !== before.model) held = selectionBehind(held, now, before);
  });
  return () => {
    leave();
    return held;
  };
}

/**
 * The indexes of the tracks that the score view shows: all that are not hidden, or the instrument under the
 * cursor alone. With every track hidden that instrument is shown too; only a song without tracks gives none.
 */
export function scoreViewTracks(
  song: SongModel,
  mode: ScoreViewMode,
  focusedTrack: number,
): readonly number[] {
  if (mode === "multi") {
    const visible = song.tracks.flatMap((track, index) =>
      track.isVisibleOnMultiTrack === false ? [] : [index],
    );
    if (visible.length > 0) return visible;
  }
  if (song.tracks.length === 0) return [];
  return groupMemberIndexes(song, song.tracks[focusedTrack] ? focusedTrack : 0);
}

/** `scoreViewTracks` of this moment. */
export function shownTracks(): readonly number[] {
  const { model, selection } = scoreStore.getState();
  return scoreViewTracks(model, documentViewStore.getState().scoreViewMode, selection.focus.trackIndex);
}
