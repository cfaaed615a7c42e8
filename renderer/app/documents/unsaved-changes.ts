import { getIpcClient } from "@quavrelle/bridge";
import { discardAutosave, flushAutosave, saveBeforeClosing, scoreStore } from "../../editing/index.ts";
import { type UnsavedPrompt, windowStore } from "../window-store.ts";
import { returnToWelcome } from "./new-song.ts";
import { saveToFile } from "./save.ts";

/**
 * Runs what replaces the open document: now, or once the user has answered for its unsaved changes. A later
 * replacement takes the place of a waiting one; none gets past a question about closing.
 */
export function confirmReplace(replace: () => void): void {
  if (!scoreStore.getState().dirty) {
    replace();
    return;
  }
  const { unsaved } = windowStore.getState();
  if (unsaved && unsaved.kind !== "replace") return;
  void flushAutosave();
  windowStore.setState({ unsaved: { kind: "replace", replace } });
}

/** The window wants to close with unsaved changes. */
export const askBeforeClosing = (): void => windowStore.setState({ unsaved: { kind: "closeWindow" } });

/** Closes the document and shows the start screen, after the question if there are unsaved changes. */
export function closeDocument(): void {
  if (scoreStore.getState().dirty) windowStore.setState({ unsaved: { kind: "closeToWelcome" } });
  else returnToWelcome();
}

/** The answer "Save": goes on only when everything is on disk. */
export async function saveUnsaved(): Promise<void> {
  if (await saveBeforeClosing(saveToFile)) goOn();
  else cancelUnsaved();
}

/** The answer "Discard". */
export async function discardUnsaved(): Promise<void> {
  try {
    await discardAutosave(scoreStore.getState().documentKey);
  } catch (error) {
    console.error("[autosave] failed to discard:", error);
  }
  goOn();
}

/** Leaves everything as it was. */
export function cancelUnsaved(): void {
  if (takePrompt()?.kind === "closeWindow") getIpcClient().window.cancelClose();
}

/** Does what the question held up: the one that stands by now, since a save may have taken a while. */
function goOn(): void {
  const prompt = takePrompt();
  if (prompt?.kind === "closeWindow") getIpcClient().window.confirmClose();
  else if (prompt?.kind === "replace") prompt.replace();
  else if (prompt?.kind === "closeToWelcome") returnToWelcome();
}

function takePrompt(): UnsavedPrompt | null {
  const { unsaved } = windowStore.getState();
  windowStore.setState({ unsaved: null });
  return unsaved;
}
