import { rm } from "node:fs/promises";
import type { UsageEvent } from "@quavrelle/bridge";
import { atomicWriteFile } from "../files/atomic-write.ts";
import { parseJson, readTextOrNull } from "../files/read.ts";
import { parseQueuedEvent, type QueuedEvent } from "./events.ts";

interface Batch {
  installId: string;
  events: QueuedEvent[];
}

export type Sender = (batch: Batch, signal: AbortSignal) => Promise<void>;

interface ClientParts {
  send: Sender;
  backlog: BacklogStore;
  isAllowed: () => boolean;
  installId: () => string;
  warn: (message: string) => void;
}

const flushAt = 50;
const batchSize = 200;

/**
 * Collects events and sends them in batches. What can't be sent stays in the backlog for the next flush.
 * After `discard`, nothing that was counted before is sent or comes back, not even from a send under way.
 */
export const createTelemetryClient = ({ send, backlog, isAllowed, installId, warn }: ClientParts) => {
  let pending: QueuedEvent[] = [];
  let generation = 0;
  let sending: AbortController | null = null;
  let flushes: Promise<void> = Promise.resolve();

  const sendAll = async () => {
    let left = keepNewest([...backlog.get(), ...pending]);
    pending = [];
    if (!left.length) return;
    const mine = generation;
    const id = installId();
    const abort = new AbortController();
    sending = abort;
    const isCurrent = () => generation === mine && isAllowed();
    backlog.set(left);
    try {
      while (left.length && isCurrent()) {
        await send({ installId: id, events: left.slice(0, batchSize) }, abort.signal);
        left = left.slice(batchSize);
        if (!isCurrent()) return;
        if (left.length) backlog.set(left);
      }
      if (isCurrent()) backlog.clear();
    } catch (error) {
      if (isCurrent()) warn(`telemetry: send failed (${left.length} events kept): ${error}`);
    }
  };

  const flush = (): Promise<void> => {
    if (!isAllowed()) pending = [];
    else flushes = flushes.then(async () => isAllowed() && (await sendAll())).then(() => {});
    return flushes;
  };

  return {
    record(event: UsageEvent): void {
      if (!isAllowed()) return;
      pending = keepNewest([...pending, { ...event, day: today() }]);
      if (pending.length >= flushAt) flush();
    },
    flush,
    discard(): void {
      generation += 1;
      sending?.abort();
      pending = [];
      backlog.clear();
    },
  };
};

const today = () => new Date().toISOString().slice(0, 10);

/** Posts a batch as JSON; fails unless the endpoint takes it in time. */
export const createHttpSender =
  (endpoint: string, limit: number): Sender =>
  async (batch, signal) => {
    const answer = await fetch(endpoint, {
      method: "POST",
      headers: { "Content-Type": "application/json", "User-Agent": "Quavrelle" },
      body: JSON.stringify(batch),
      credentials: "omit",
      signal: AbortSignal.any([signal, AbortSignal.timeout(limit)]),
    });
    if (!answer.ok) throw new Error(`usage endpoint answered ${answer.status}`);
  };

type BacklogStore = ReturnType<typeof createBacklogStore>;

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

/** More events than this are never kept; the oldest go first. */
const keepNewest = (events: QueuedEvent[]): QueuedEvent[] => events.slice(-500);
