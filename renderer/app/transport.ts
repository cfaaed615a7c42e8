import type { SequencePort } from "../contracts/index.ts";
import { scoreStore } from "../editing/index.ts";
import { reportMissingPlayback } from "./stand-ins.tsx";
import { windowStore } from "./window-store.ts";

/*
 * Starting and stopping, from menus and keys. While nothing can play, the window says so.
 */

function transport(run: (port: SequencePort) => void): void {
  const { sequencePort } = windowStore.getState();
  if (sequencePort) run(sequencePort);
  else reportMissingPlayback();
}

export const playPause = (): void => transport((port) => port.playPause());

export const playFromStart = (): void =>
  transport((port) => {
    port.stop();
    port.play();
  });

export const playFromCursor = (): void =>
  transport((port) => {
    port.seekToAddress(scoreStore.getState().selection.focus);
    if (!port.isPlaying()) port.play();
  });
