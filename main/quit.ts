import type { ShellApp } from "@quavrelle/shell/api";
import { filesSettled } from "./files/file-lock.ts";

const usageLimit = 2000;
/** A drive that has gone never finishes. What is whole on it stays whole. */
const writingLimit = 5000;

const atMost = (limit: number) => new Promise((resolve) => setTimeout(resolve, limit).unref());

/**
 * Holds the end of the program until the files are written, and for a moment until `lastWords` are said.
 * Nothing is stopped before: the user may still have cancelled the quit in a window.
 */
export const finishBeforeQuit = (app: ShellApp, lastWords: () => Promise<void>): void => {
  let finished = false;
  app.on("will-quit", (event) => {
    if (finished) return;
    event.preventDefault();
    finished = true;
    Promise.race([lastWords().catch(() => {}), atMost(usageLimit)])
      .then(() => Promise.race([filesSettled(), atMost(writingLimit)]))
      .finally(() => setImmediate(() => app.quit()));
  });
};
