import type { AppEvents } from "../api.ts";
import type { Emitter } from "./emitter.ts";
import type { Windows } from "./windows.ts";

/** How long listeners may still work when the browser has ended by itself. */
const LAST_MOMENT_MS = 500;
/** How long pages and files may take when the system ends the program, as it does when the user logs out. */
const SYSTEM_END_MS = 3000;

/**
 * Decides when the program ends: when it is asked to and no window refuses, when the system says so, or when
 * its browser has gone.
 */
export const createProgramEnd = (
  events: Emitter<AppEvents>,
  windows: () => Windows,
  closeBrowsers: () => Promise<unknown>,
) => {
  let isQuitting = false;
  let isEnding = false;

  const finish = async () => {
    isQuitting = false;
    if (isEnding || events.prevented("will-quit")) return;
    isEnding = true;
    await closeBrowsers().catch(() => {});
    process.exit(0);
  };

  /** Nobody is there to answer questions: the pages say their last words, and the files are written. */
  const endUnasked = () => {
    setTimeout(() => process.exit(0), SYSTEM_END_MS).unref();
    isQuitting = true;
    for (const window of windows().all()) window.destroy();
    if (windows().all().length === 0) finish();
  };
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.once(signal, endUnasked);

  return {
    quit: () => {
      events.emit("before-quit");
      isQuitting = windows()
        .all()
        .every((window) => window.close());
      if (isQuitting && windows().all().length === 0) finish();
    },
    windowClosed: () => {
      if (isEnding || windows().all().length > 0) return;
      if (isQuitting) finish();
      else events.emit("all-windows-closed");
    },
    browserEnded: () => {
      if (isEnding) return;
      isEnding = true;
      console.error("[shell] the browser has ended unexpectedly");
      windows().endAll();
      setTimeout(() => process.exit(1), LAST_MOMENT_MS);
    },
  };
};
