import { rm } from "node:fs/promises";
import { atomicWriteFile } from "../files/atomic-write.ts";
import { parseJson, readTextOrNull } from "../files/read-json.ts";
import { parseQueuedEvent, type QueuedEvent } from "./events.ts";

/** More events than this are never kept; the oldest go first. */
export const keepNewest = (events: QueuedEvent[]): QueuedEvent[] => events.slice(-500);

/** The events that are still to be sent, in memory and in a file that follows it. */
export const createBacklogStore = (file: string, warn: (message: string) => void) => {
  let events: QueuedEvent[] = [];
  let writes: Promise<void> = Promise.resolve();

  const queue = (write: () => Promise<void>) => {
    writes = writes.then(write).catch((error) => warn(`telemetry: could not persist the queue: ${error}`));
  };

  return {
    async load(): Promise<void> {
      const stored = parseJson(await readTextOrNull(file).catch(() => null));
      const valid = Array.isArray(stored)
        ? stored.map(parseQueuedEvent).filter((event) => event !== null)
        : [];
      events = keepNewest(valid);
    },
    get: (): QueuedEvent[] => events,
    set(next: QueuedEvent[]): void {
      events = keepNewest(next);
      const text = JSON.stringify(events);
      queue(() => atomicWriteFile(file, text));
    },
    clear(): void {
      events = [];
      queue(() => rm(file, { force: true }));
    },
    /** Resolves when the file says what the memory says. */
    idle: (): Promise<void> => writes,
  };
};

export type BacklogStore = ReturnType<typeof createBacklogStore>;
