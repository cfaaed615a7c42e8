import { getIpcClient } from "@quavrelle/bridge";
import type { SongModel } from "@quavrelle/model";
import { takeStore } from "../audio-input/index.ts";
import { commitFocusedField } from "../controls/index.ts";
import { documentViewStore, scoreStore } from "../editing/index.ts";
import {
  clearError,
  describeIssue,
  detailOf,
  getTranslator,
  showError,
  standOver,
  type UnsavedPrompt,
  windowStore,
} from "../state/index.ts";
import { autosaveSettled, discardAutosave, flushAutosave } from "./autosave.ts";
import { saveDocument, UnsavableDocumentError } from "./documents.ts";
import { addRecentFile, returnToWelcome } from "./show-document.ts";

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
let newestDone = 0;

/**
 * Saves the open document to its file; without one, or with `saveAs`, where the user chooses. Null when
 * they cancel. Fails as `saveDocument` does.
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
    const { model: song, filePath, documentInstance: current } = scoreStore.getState();
    if (current !== documentInstance) return null;
    const path = await saveDocument(song, saveAs ? null : filePath, documentViewStore.snapshot());
    if (path === null) return null;
    if (scoreStore.getState().documentInstance === documentInstance && number > newestDone) {
      newestDone = number;
      scoreStore.markSaved(path, song);
    }
    return { path, song };
  });
  lastSave = save.catch(() => {});
  if (asks) lastQuestion = lastSave;
  return save;
}

/** Settles when the saves asked for so far are over, well or not, and what they made needless is removed. */
async function savesSettled(): Promise<void> {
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

/** Saves to the document's file, or where the user chooses when it has none. False when nothing was written. */
export const saveToFile = (): Promise<boolean> => save({ saveAs: false });

/** Saves where the user chooses. */
export const saveToNewFile = (): Promise<boolean> => save({ saveAs: true });

async function save(options: { readonly saveAs: boolean }): Promise<boolean> {
  clearError();
  const variant = options.saveAs ? " as" : "";
  try {
    const saved = await saveOpenDocument(options);
    if (!saved) return false;
    console.info(`[save] saved to ${saved.path}${options.saveAs ? " (save as)" : ""}`);
    void addRecentFile(saved.path, saved.song.title);
    return true;
  } catch (error) {
    console.error(`[save] failed to save${variant}:`, error);
    showError(getTranslator().t("app.error.saveFailed", { detail: saveErrorDetail(error) }));
    return false;
  }
}

/** What keeps the song from being saved, as the warnings panel would say it, or else the error's own words. */
function saveErrorDetail(error: unknown): string {
  const issue = error instanceof UnsavableDocumentError ? error.issues[0] : undefined;
  return issue ? describeIssue(getTranslator(), issue) : detailOf(error);
}

let lastRequest = 0;
let newestHere = 0;

/** Numbers a wish for a document that is still to come: its file may take long. */
export const nextRequest = (): number => ++lastRequest;

/**
 * Runs what replaces the open document: now, or once the user has answered for its unsaved changes. A later
 * replacement takes the place of a waiting one; none gets past a question about closing, and none that comes late past
 * one that was asked for after it.
 */
export function confirmReplace(replace: () => void, request = nextRequest()): void {
  if (request < newestHere) return;
  newestHere = request;
  takeStore.getState().take?.write();
  if (!scoreStore.getState().dirty) {
    replace();
    return;
  }
  const { unsaved } = windowStore.getState();
  if (unsaved && unsaved.kind !== "replace") return;
  void flushAutosave();
  ask({ kind: "replace", replace });
}

/** The window wants to close, with unsaved changes or in the middle of a text or a take. */
export function askBeforeClosing(): void {
  commitFocusedField();
  takeStore.getState().take?.write();
  ask({ kind: "closeWindow" });
}

/** Closes the document and shows the start screen, after the question if there are unsaved changes. */
export function closeDocument(): void {
  if (scoreStore.getState().dirty) ask({ kind: "closeToWelcome" });
  else returnToWelcome();
}

/**
 * Ends playback, so that what was changed during it is saved too. The question falls away when a save that is
 * still running leaves nothing to ask about.
 */
function ask(unsaved: UnsavedPrompt): void {
  windowStore.getState().sequencePort?.pause();
  windowStore.setState({ unsaved });
  void savesSettled().then(() => {
    if (windowStore.getState().unsaved === unsaved && !scoreStore.getState().dirty) void goOn();
  });
}

/** The answer "Save": goes on only when everything is on disk. */
export async function saveUnsaved(): Promise<void> {
  if (await saveBeforeClosing(saveToFile)) await goOn();
  else cancelUnsaved();
}

/** The answer "Discard". */
export async function discardUnsaved(): Promise<void> {
  try {
    await discardAutosave(scoreStore.getState().documentKey);
  } catch (error) {
    console.error("[autosave] failed to discard:", error);
  }
  await goOn();
}

/** Leaves everything as it was. */
export function cancelUnsaved(): void {
  if (takePrompt()?.kind === "closeWindow") getIpcClient().window.cancelClose();
}

/** Does what the question held up: the one that stands by now, since a save may have taken a while. */
async function goOn(): Promise<void> {
  const prompt = takePrompt();
  if (prompt?.kind === "closeWindow") getIpcClient().window.confirmClose();
  else if (prompt?.kind === "closeToWelcome") returnToWelcome();
  else if (prompt?.kind === "replace") {
    // A large song takes a while to draw, and the answered question would stand there for so long.
    const letKeysThrough = standOver(Symbol("replacement"));
    await nextPicture();
    letKeysThrough();
    prompt.replace();
  }
}

/** Settles when the window shows what has changed by now; soon, too, while it is hidden and shows nothing. */
const nextPicture = () =>
  new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 100);
  });

function takePrompt(): UnsavedPrompt | null {
  const { unsaved } = windowStore.getState();
  windowStore.setState({ unsaved: null });
  return unsaved;
}
