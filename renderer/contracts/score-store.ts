import type { ConversionWarning, DocumentView, EditCommand, Selection, SongModel } from "@quavrelle/model";
import type { PageStore } from "./page-store.ts";

/** A state to return to: what one undo or redo step restores. */
export interface HistoryEntry {
  readonly model: SongModel;
  readonly selection: Selection;
  /** The `command.*` message key of the edit that the entry undoes. */
  readonly label: string;
  /** When the edit was made, in milliseconds; refreshed while edits are merged. */
  readonly at: number;
  readonly coalesceKey?: string;
}

/** What happens to a bar that an edit made too long or too short. */
export interface ReflowOptions {
  /** Beats that overrun the bar move on into the following bars. */
  readonly pushOverflow: boolean;
  /** A bar that is left short is filled with rests. */
  readonly fillShortage: boolean;
}

export interface ScoreFields {
  readonly model: SongModel;
  readonly selection: Selection;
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
}

export interface ReplaceOptions {
  readonly filePath?: string | null;
  readonly dirty?: boolean;
  readonly importWarnings?: readonly ConversionWarning[];
  readonly gpSeed?: Uint8Array | null;
  readonly documentKey?: string;
  /** How the document was looked at when it was saved. */
  readonly view?: DocumentView | null;
}

export interface ScoreActions {
  /** Installs another document without a way back. The playback and view stores start afresh with it. */
  replaceDocument(song: SongModel, options?: ReplaceOptions): void;
  /**
   * Records a finished save. The document is dirty still when `savedSong` is given and is no longer the current song.
   * Call it through `saveOpenDocument` of the editing room, which knows whether the document is still open.
   */
  markSaved(filePath: string, savedSong?: SongModel): void;
  markDirty(): void;
  /**
   * Runs one edit and tells whether the song changed. False during playback and when the command
   * does not apply: then nothing changed at all.
   *
   * Edits with the same `coalesceKey` make one undo step while `now` grows by no more than half a second.
   * While dragging, pass the time when the drag began, and the whole drag is one step.
   */
  apply(command: EditCommand, now?: number, options?: { readonly reflow?: ReflowOptions }): boolean;
  /** Makes one undo step of every edit applied while `run` runs; `run` must not wait for anything. */
  group(run: () => void): void;
  /** Does nothing during playback or without a step; throws inside `group`. So does `redo`. */
  undo(): void;
  redo(): void;
  /** Stores the selection, clamped into the song. */
  setSelection(selection: Selection): void;
}

/** The open song with its selection, history and file: the one owner of the document. */
export type ScoreStore = PageStore<ScoreFields, ScoreActions>;
