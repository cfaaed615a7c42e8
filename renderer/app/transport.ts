/*
 * Sends play commands to the sequence port in windowStore. Without a port they do nothing.
 */
import { scoreStore } from "../editing/index.ts";
import { windowStore } from "./window-store.ts";

/*
 * Starting and stopping, from menus and keys.
 */

export const playPause = (): void => windowStore.getState().sequencePort?.playPause();

export function playFromStart(): void {
  const { sequencePort } = windowStore.getState();
  sequencePort?.stop();
  sequencePort?.play();
}

export function playFromCursor(): void {
  const { sequencePort } = windowStore.getState();
  // Before play, so that the sound begins at the cursor.
  sequencePort?.seekToAddress(scoreStore.getState().selection.focus);
  sequencePort?.play();
}
