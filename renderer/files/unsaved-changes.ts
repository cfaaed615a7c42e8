import { getIpcClient } from "@quavrelle/bridge";
import { takeStore } from "../audio-input/index.ts";
import { commitFocusedField } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import {
  type End,
  nextPicture,
  observe,
  standOver,
  type UnsavedPrompt,
  windowStore,
} from "../state/index.ts";
import { discardAutosave, flushAutosave } from "./autosave.ts";
import { saveBeforeClosing, savesSettled, saveToFile } from "./save.ts";
import { returnToWelcome } from "./show-document.ts";

/*
 * "Save your changes?": the question that stands before whatever takes the open document away. What waits for the
 * answer stands in the window store; the dialog is drawn from there.
 */

/**
 * Runs what replaces the open document: now, or once the user has answered for its unsaved changes. A later
 * replacement takes the place of a waiting one; none gets past a question about closing, and none that comes late past
 * one that was asked for after it.
 */
export function confirmReplace(replace: () => void, request = nextRequest()): void {
  if (request < newestHere) return;
  newestHere = request;
  commitFocusedField();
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

/** Numbers a wish for a document that is still to come: its file may take long. */
export const nextRequest = (): number => ++lastRequest;

let lastRequest = 0;
let newestHere = 0;

/**
 * The window wants to close, with unsaved changes or in the middle of a text, a take or an export. It waits for files
 * that are being exported, unless the user gives them up or stays.
 */
export function askBeforeClosing(): void {
  commitFocusedField();
  takeStore.getState().take?.write();
  if (windowStore.getState().exportCount > 0) windowStore.setState({ isClosing: true });
  else closeWindow();
}

/** Goes on with closing once the last export has ended. */
export const closeAfterExports = (): End => {
  const isReady = () => windowStore.getState().isClosing && windowStore.getState().exportCount === 0;
  // A file that was made is written next.
  return observe(windowStore, isReady, (now) => now && setTimeout(() => isReady() && closeWindow()));
};

/** Leaves what is being exported behind, or asks about unsaved changes first. */
export function closeWindow(): void {
  windowStore.setState({ isClosing: false });
  if (scoreStore.getState().dirty) ask({ kind: "closeWindow" });
  else getIpcClient().window.confirmClose();
}

/** The window stays, whatever becomes of the exports. */
export function stayOpen(): void {
  windowStore.setState({ isClosing: false });
  getIpcClient().window.cancelClose();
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

function takePrompt(): UnsavedPrompt | null {
  const { unsaved } = windowStore.getState();
  windowStore.setState({ unsaved: null });
  return unsaved;
}
