import type { AppEvents } from "../api.ts";
import type { Emitter } from "./emitter.ts";
import type { Windows } from "./windows.ts";

/** How long listeners may still work when the browser has ended by itself. */
const LAST_MOMENT_MS = 500;

/** Decides when the program ends: when it is asked to and no window refuses, or when its browser has gone. */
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
