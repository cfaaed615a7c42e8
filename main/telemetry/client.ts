import { rm } from "node:fs/promises";
import type { UsageEvent } from "@quavrelle/bridge";
import { isLocale } from "@quavrelle/i18n";
import { atomicWriteFile } from "../files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull } from "../files/read.ts";

/** An event with the day on which it was counted (UTC). */
type QueuedEvent = UsageEvent & { day: string };

type Check = (value: unknown) => boolean;

const oneOf =
  (...choices: string[]): Check =>
  (value) =>
    choices.includes(value as string);
const matches =
  (pattern: RegExp): Check =>
  (value) =>
    typeof value === "string" && pattern.test(value);
const isCount: Check = (value) => Number.isInteger(value) && Number(value) >= 0 && Number(value) <= 1_000_000;
const isBoolean: Check = (value) => typeof value === "boolean";
const isDay = matches(/^\d{4}-\d{2}-\d{2}$/);

/** The whole vocabulary: nothing else is ever kept or sent. */
const schema: {
  [Name in UsageEvent["name"]]: Record<keyof Extract<UsageEvent, { name: Name }>["props"], Check>;
} = {
  "session.start": {
    version: matches(/^\d{1,4}\.\d{1,4}\.\d{1,4}(-[A-Za-z0-9.]{1,20})?$/),
    os: oneOf("mac", "windows", "linux"),
    arch: oneOf("arm64", "x64", "other"),
    locale: isLocale,
    firstLaunch: isBoolean,
  },
  "session.end": { durationSec: isCount, editsCount: isCount },
  "file.open": { kind: oneOf("gp", "quavrelle", "sample", "new") },
  "feature.use": { feature: oneOf("pedalboard", "mcp", "audioInput") },
  "update.check": { result: oneOf("up-to-date", "available", "failed") },
};

/** The value as an event, or null when it isn't one with exactly its own props. */
export const parseUsageEvent = (value: unknown): UsageEvent | null => {
  if (!isRecord(value) || !isRecord(value.props)) return null;
  const { name, props } = value;
  if (typeof name !== "string" || !Object.hasOwn(schema, name)) return null;
  const checks: Record<string, Check> = schema[name as UsageEvent["name"]];
  const fits =
    Object.keys(props).length === Object.keys(checks).length &&
    Object.entries(checks).every(([key, check]) => Object.hasOwn(props, key) && check(props[key]));
  return fits ? ({ name, props } as UsageEvent) : null;
};

/** The same for what a page sends, which may count opened files and used features only. */
export const parseRendererUsageEvent = (value: unknown): UsageEvent | null => {
  const event = parseUsageEvent(value);
  return event && ["file.open", "feature.use"].includes(event.name) ? event : null;
};

const parseQueuedEvent = (value: unknown): QueuedEvent | null => {
  const event = parseUsageEvent(value);
  return event && isRecord(value) && isDay(value.day) ? { ...event, day: value.day as string } : null;
};

/** More events than this are never kept; the oldest go first. */
const keepNewest = (events: QueuedEvent[]): QueuedEvent[] => events.slice(-500);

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

type BacklogStore = ReturnType<typeof createBacklogStore>;

const flushAt = 50;
const batchSize = 200;

interface Batch {
  installId: string;
  events: QueuedEvent[];
}

export type Sender = (batch: Batch, signal: AbortSignal) => Promise<void>;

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

interface ClientParts {
  send: Sender;
  backlog: BacklogStore;
  isAllowed: () => boolean;
  installId: () => string;
  warn: (message: string) => void;
}

const today = () => new Date().toISOString().slice(0, 10);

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
