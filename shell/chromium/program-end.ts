import type { AppEvents } from "../api.ts";
import { endProcess } from "../system/end-process.ts";
import type { Emitter } from "./emitter.ts";
import type { Windows } from "./windows.ts";

/** How long listeners may still work when the browser has ended by itself. */
const LAST_MOMENT_MS = 500;
/**
 * How long pages may take for their last words when the system ends the program, as it does when the user logs out, and
 * how long all of it. What was typed last is among those words, and a slow computer needs its time for them; systems
 * wait for some ten seconds and more.
 */
const LAST_WORDS_MS = 12_000;
const SYSTEM_END_MS = LAST_WORDS_MS + 1000;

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
  /** No window is left that could refuse. */
  let isLeaving = false;
  let isEnding = false;
  /** A closed terminal says so up to three times: the system, its shell and the script that has started us. */
  let isSaidToEnd = false;
  let waiting: (() => void)[] = [];

  const finish = async () => {
    isQuitting = false;
    isLeaving = true;
    if (isEnding || events.prevented("will-quit")) return;
    isEnding = true;
    await closeBrowsers().catch(() => {});
    endProcess(0);
  };

  /** Nobody is there to answer questions: the pages say their last words, and the files are written. */
  const endUnasked = () => {
    if (isSaidToEnd) return;
    isSaidToEnd = true;
    setTimeout(() => endProcess(0), SYSTEM_END_MS).unref();
    isQuitting = true;
    for (const window of windows().all()) window.destroy(LAST_WORDS_MS);
    if (windows().all().length === 0) finish();
  };
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, endUnasked);

  const isGoing = () => {
    const open = windows().all();
    return isQuitting || isLeaving || (open.length > 0 && open.every((window) => window.isGoing()));
  };
  const callWaiting = () => {
    if (isGoing()) return;
    for (const goOn of waiting) goOn();
    waiting = [];
  };

  return {
    quit: () => {
      events.emit("before-quit");
      isQuitting = windows()
        .all()
        .every((window) => window.close());
      if (isQuitting && windows().all().length === 0) finish();
      callWaiting();
    },
    windowClosed: () => {
      if (isEnding || windows().all().length > 0) return;
      if (isQuitting) finish();
      else events.emit("all-windows-closed");
      callWaiting();
    },
    /** On a Mac the Dock shows the browser, and whoever quits that means the program. */
    browserEnded: (inGoodOrder: boolean) => {
      // Whoever holds the end until the files are written calls `quit` again.
      if (isEnding || (inGoodOrder && isLeaving)) return;
      if (inGoodOrder) {
        isQuitting = true;
        windows().endAll();
        finish();
        return;
      }
      isEnding = true;
      console.error("[shell] the browser has ended unexpectedly");
      windows().endAll();
      setTimeout(() => endProcess(1), LAST_MOMENT_MS);
    },
    /** Settles as soon as it is sure that the program goes on; never when its last window is closing for good. */
    goesOn: () =>
      new Promise<void>((resolve) => {
        waiting.push(resolve);
        callWaiting();
      }),
  };
};
