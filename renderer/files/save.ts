import { isSameValue, type SongModel } from "@quavrelle/model";
import { documentViewStore, scoreStore } from "../editing/index.ts";
import { heardSong } from "../sound/index.ts";
import { clearError, detailOf, getTranslator, showError } from "../state/index.ts";
import { refreshAutosave } from "./autosave.ts";
import { autosaveSettled } from "./autosave-requests.ts";
import { saveDocument } from "./documents.ts";
import { hasFileChanged, noteFileVersion, notePendingSave } from "./file-version.ts";
import { addRecentFile } from "./show-document.ts";

/** Saves to the document's file, or where the user chooses when it has none. False when nothing was written. */
export const saveToFile = (): Promise<boolean> => save({ saveAs: false });

/** Saves where the user chooses. */
export const saveToNewFile = (): Promise<boolean> => save({ saveAs: true });

async function save(options: { readonly saveAs: boolean }): Promise<boolean> {
  clearError();
  try {
    const saved = await saveOpenDocument(options);
    if (!saved) return false;
    console.info(`[save] saved to ${saved.path}${options.saveAs ? " (save as)" : ""}`);
    void addRecentFile(saved.path, saved.song.title);
    return true;
  } catch (error) {
    console.error(`[save] failed to save${options.saveAs ? " as" : ""}:`, error);
    showError(getTranslator().t("app.error.saveFailed", { detail: detailOf(error) }));
    return false;
  }
}

interface SavedDocument {
  readonly path: string;
  /** What was written. */
  readonly song: SongModel;
}

let lastSave: Promise<unknown> = Promise.resolve();
/** The last save that asks the user for a place. */
let lastQuestion: Promise<unknown> = Promise.resolve();
/** Saves are numbered as they are asked for. */
let saveCount = 0;
/** The newest one that has written the open document. */
let newestDone = 0;
let doneCount = 0;
/** How often a save has put the open document into its file. */
export const savesDone = (): number => doneCount;
/** The last save that had been asked for when the user dismissed a question for a place. */
let lastDismissed = 0;

/**
 * Saves the open document to its file; without one, or with `saveAs`, where the user chooses. Null when
 * they cancel, which answers for all saves that were to ask them next. Fails as `saveDocument` does.
 *
 * Every save of the open document goes through here. Saves run one after another, so a slow disk can't put
 * an older version over a newer one. Only a save that asks for a place doesn't wait for a file that is being
 * written: when its disk has gone, that is the way out. When another document was opened during the write, the
 * store keeps that document's own path: it would otherwise be saved over the file written here.
 */
export function saveOpenDocument({ saveAs = false } = {}): Promise<SavedDocument | null> {
  const { documentInstance, filePath: knownPath } = scoreStore.getState();
  const asks = saveAs || knownPath === null;
  saveCount += 1;
  const number = saveCount;
  const save = (asks ? lastQuestion : lastSave).then(async (): Promise<SavedDocument | null> => {
    const { filePath, documentInstance: current } = scoreStore.getState();
    const song = heardSong();
    if (current !== documentInstance || (asks && number <= lastDismissed)) return null;
    const knownPath = saveAs ? null : filePath;
    const isOutdated = knownPath !== null && (await hasFileChanged(knownPath));
    const savedAt = new Date();
    notePendingSave(savedAt);
    refreshAutosave();
    const view = documentViewStore.snapshot();
    const path = await saveDocument(song, knownPath, view, { savedAt, isOutdated });
    if (path === null) {
      lastDismissed = saveCount;
      return null;
    }
    const { documentInstance: present, filePath: presentPath } = scoreStore.getState();
    // One that had to wait may write over what a newer one has put into the same file. Into another file it is late.
    if (present === documentInstance && (number > newestDone || path === presentPath)) {
      newestDone = Math.max(newestDone, number);
      doneCount += 1;
      noteFileVersion(savedAt.getTime());
      // When playback ends meanwhile, what was set during it becomes part of the song, which then is another record.
      scoreStore.markSaved(path, !isSameValue(heardSong(), song));
    }
    return { path, song };
  });
  lastSave = save.catch(() => {});
  if (asks) lastQuestion = lastSave;
  return save;
}

/** Settles when the saves asked for so far are over, well or not, and what they made needless is removed. */
export async function savesSettled(): Promise<void> {
  await lastSave;
  await autosaveSettled();
}

/**
 * Saves before the document goes away and sees its autosave cleared, again when an edit landed meanwhile.
 * `save` is the caller's way to save; it gives false when the user cancelled or the save failed, and so
 * does this.
 */
export async function saveBeforeClosing(save: () => Promise<boolean>): Promise<boolean> {
  do {
    if (!(await save())) return false;
    await autosaveSettled();
  } while (scoreStore.getState().dirty);
  return true;
}
