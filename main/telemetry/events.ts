import type { UsageEvent } from "@quavrelle/bridge";
import { isLocale } from "@quavrelle/i18n";
import { isRecord } from "../files/read.ts";

/** An event with the day on which it was counted (UTC). */
export type QueuedEvent = UsageEvent & { day: string };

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

export const parseQueuedEvent = (value: unknown): QueuedEvent | null => {
  const event = parseUsageEvent(value);
  return event && isRecord(value) && isDay(value.day) ? { ...event, day: value.day as string } : null;
};

const isDay = matches(/^\d{4}-\d{2}-\d{2}$/);
