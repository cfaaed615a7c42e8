import { getIpcClient } from "./page.ts";
import type { PageUsageEvent } from "./usage.ts";

const recorded = new Set<string>();

const quietly = (send: () => void) => {
  try {
    send();
  } catch {
    // Counting must never disturb the work.
  }
};

/** Counts a use of the program, where the build and the user allow it. Never throws. */
export const recordUsage = (event: PageUsageEvent): void =>
  quietly(() => getIpcClient().telemetry.record(event));

/** `recordUsage`, only the first time that the key is used in the page's life. */
export const recordUsageOnce = (key: string, event: PageUsageEvent): void => {
  if (recorded.has(key)) return;
  recorded.add(key);
  recordUsage(event);
};

interface History {
  readonly model: unknown;
  readonly undoStack: readonly unknown[];
  readonly redoStack: readonly unknown[];
}

/** Counts edits of the song. Opening a document is none: it empties both stacks. Gives the function that ends it. */
export const startEditCounting = (
  subscribe: (listener: (state: History, previous: History) => void) => () => void,
): (() => void) =>
  subscribe((state, previous) => {
    if (state.model !== previous.model && state.undoStack.length + state.redoStack.length)
      quietly(() => getIpcClient().telemetry.countEdit());
  });
