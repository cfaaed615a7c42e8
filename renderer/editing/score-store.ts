import {
  clampSelection,
  createEmptySong,
  initialSelection,
  isSameValue,
  type Selection,
  type SongModel,
} from "@quavrelle/model";
import {
  createPageStore,
  type DocumentViewStore,
  type PlaybackStore,
  type ReflowOptions,
  type ReplaceOptions,
  type ScoreActions,
  type ScoreFields,
  type ScoreStore,
} from "../contracts/index.ts";
import { uiSettingsStore } from "../settings/index.ts";
import { documentKeyForPath, newDocumentKey } from "./document-key.ts";
import { documentViewStore } from "./document-view-store.ts";
import { indexAfterEdit } from "./follow-edit.ts";
import { type EditGroup, recordEdit, travel } from "./history.ts";
import { playbackStore } from "./playback-store.ts";
import { reflowAfterEdit } from "./reflow/index.ts";
import { keepTies } from "./ties/index.ts";

/**
 * A score store that refuses edits while `playback` runs, keeps its mixer in line with the tracks, and starts both
 * other stores afresh with every document.
 */
export function createScoreStore(playback: PlaybackStore, documentView?: DocumentViewStore): ScoreStore {
  return createPageStore<ScoreFields, ScoreActions>(
    // The song behind the start screen has no title: the window calls it untitled in the user's language.
    { ...documentFields(createEmptySong({ title: "" })), documentInstance: 0 },
    ({ getState, setState }) => {
      let group: EditGroup | null = null;

      /** Changes the song in one step; the mixer follows. */
      const changeSong = (changed: Partial<ScoreFields> & Pick<ScoreFields, "model">) => {
        const before = getState().model;
        setState({ ...changed, dirty: true });
        followMixerToTracks(playback, before, changed.model);
      };

      const refuseInGroup = (action: "undo" | "redo") => {
        if (group) throw new Error(`scoreStore.${action} cannot run inside scoreStore.group`);
      };

      return {
        replaceDocument: (song, options) => {
          // What follows in an open group belongs to the new document and must not lead back to the old one.
          group = null;
          const { documentInstance } = getState();
          playback.resetForDocument(song);
          documentView?.resetForDocument(options?.view);
          setState({ ...documentFields(song, options), documentInstance: documentInstance + 1 });
        },
        markSaved: (filePath, savedSong) =>
          setState(({ model }) => ({
            filePath,
            documentKey: documentKeyForPath(filePath),
            dirty: savedSong !== undefined && savedSong !== model,
          })),
        markDirty: () => setState({ dirty: true }),
        apply: (command, now = Date.now(), options = {}) => {
          if (playback.getState().isPlaying) return false;
          const state = getState();
          const result = command({ model: state.model, selection: state.selection });
          if (!result) return false;
          const reflow = options.reflow ?? reflowOptionsFromSettings();
          const edited = { model: keepTies(state.model, result.model), selection: result.selection };
          const { model, selection } = reflowAfterEdit(state.model, edited, reflow);
          changeSong({
            model,
            selection: withinSong(model, selection),
            undoStack: recordEdit(state, result, now, group),
            redoStack: [],
          });
          return true;
        },
        group: (run) => {
          if (group) return run();
          const { model, selection } = getState();
          group = { start: { model, selection }, hasStep: false };
          try {
            run();
          } finally {
            group = null;
          }
        },
        undo: () => {
          refuseInGroup("undo");
          const state = getState();
          const step = playback.getState().isPlaying ? null : travel(state, state.undoStack, state.redoStack);
          if (step) changeSong({ ...step.state, undoStack: step.from, redoStack: step.to });
        },
        redo: () => {
          refuseInGroup("redo");
          const state = getState();
          const step = playback.getState().isPlaying ? null : travel(state, state.redoStack, state.undoStack);
          if (step) changeSong({ ...step.state, redoStack: step.from, undoStack: step.to });
        },
        setSelection: (selection) => setState(({ model }) => ({ selection: withinSong(model, selection) })),
      };
    },
  );
}

const documentFields = (
  song: SongModel,
  { filePath = null, dirty = false, importWarnings = [], gpSeed = null, documentKey }: ReplaceOptions = {},
): Omit<ScoreFields, "documentInstance"> => ({
  model: song,
  selection: initialSelection(song),
  undoStack: [],
  redoStack: [],
  filePath,
  dirty,
  importWarnings,
  gpSeed,
  documentKey: documentKey ?? (filePath === null ? newDocumentKey() : documentKeyForPath(filePath)),
});

/** What the user's settings ask of bars that an edit made too long or too short. */
export function reflowOptionsFromSettings(): ReflowOptions {
  const { isAutoReflowEnabled, isRestFillEnabled } = uiSettingsStore.getState();
  return { pushOverflow: isAutoReflowEnabled, fillShortage: isRestFillEnabled };
}

/** The selection clamped into the song; the very same one when it fits. */
function withinSong(song: SongModel, selection: Selection): Selection {
  const clamped = clampSelection(song, selection);
  return isSameValue(clamped, selection) ? selection : clamped;
}

function followMixerToTracks(playback: PlaybackStore, { tracks: before }: SongModel, after: SongModel): void {
  if (before !== after.tracks) playback.remapTracks((index) => indexAfterEdit(before, after.tracks, index));
}

/** The document window's score store. */
export const scoreStore = createScoreStore(playbackStore, documentViewStore);
