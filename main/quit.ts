import type { ShellApp } from "@quavrelle/shell/api";
import { filesSettled } from "./files/file-lock.ts";

const usageLimit = 2000;

/**
 * Holds the end of the program until every file is written, and for a moment until `lastWords` are said.
 * Nothing is stopped before: the user may still have cancelled the quit in a window.
 */
export const finishBeforeQuit = (app: ShellApp, lastWords: () => Promise<void>): void => {
  let finished = false;
  app.on("will-quit", (event) => {
    if (finished) return;
    event.preventDefault();
    finished = true;
    const late = new Promise((resolve) => setTimeout(resolve, usageLimit).unref());
    Promise.race([lastWords().catch(() => {}), late])
      .then(filesSettled)
      .finally(() => setImmediate(() => app.quit()));
  });
};
