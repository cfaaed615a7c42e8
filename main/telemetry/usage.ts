import { randomUUID } from "node:crypto";
import {
  APP_VERSION,
  ipcChannels,
  type TelemetryControlRequest,
  type TelemetryControlResult,
  type UsageEvent,
} from "@quavrelle/bridge";
import type { LogFacility } from "@quavrelle/shell/api";
import type { DataFiles } from "../build.ts";
import type { DocumentChannels } from "../channels/channels.ts";
import { writeInTurn } from "../files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "../files/read.ts";
import { mainTranslator } from "../locale.ts";
import { readAllSettings, writeSetting } from "../stores/settings.ts";
import { createBacklogStore, createTelemetryClient, type Sender } from "./client.ts";
import { parseRendererUsageEvent } from "./events.ts";

export const registerTelemetryChannels = (
  { answer, listen }: DocumentChannels,
  usage: Usage,
  log: LogFacility,
): void => {
  listen(ipcChannels.telemetryRecord, (payload) => {
    const event = parseRendererUsageEvent(payload);
    if (event) usage.record(event);
    else log.warn("telemetry: dropped a malformed event from the renderer");
  });
  listen(ipcChannels.telemetryCountEdit, () => usage.countEdit());
  answer(ipcChannels.telemetryControl, (request) => usage.control(request));
};

/** Counts how the program is used. Every failure is logged and none reaches the user. */
export interface Usage {
  record(event: UsageEvent): void;
  countEdit(): void;
  /** Answers what the settings dialog and the usage notice ask for. */
  control(request: TelemetryControlRequest): Promise<TelemetryControlResult>;
  /** Sends what is left; resolves when it is sent or kept for the next time. */
  endSession(): Promise<void>;
}

const unavailable: TelemetryControlResult = { available: false, enabled: false, showNotice: false };

/** For builds that send nothing. */
export const noUsage: Usage = {
  record() {},
  countEdit() {},
  control: async () => unavailable,
  endSession: async () => {},
};

interface UsageParts {
  files: DataFiles;
  log: LogFacility;
  send: Sender;
}

const bufferSize = 50;

/** Starts counting; events that come meanwhile wait for the start to end. */
export const startUsage = (parts: UsageParts): Usage => {
  let session: Session | null = null;
  let buffer: UsageEvent[] | null = [];

  const started = startSession(parts)
    .then((opened) => {
      session = opened;
      for (const event of buffer ?? []) opened.record(event);
      opened.flush();
    })
    .catch((error) => parts.log.warn(`telemetry: initialization failed: ${error}`))
    .finally(() => {
      buffer = null;
    });

  return {
    record(event) {
      if (session) session.record(event);
      else if (buffer && buffer.length < bufferSize) buffer.push(event);
    },
    countEdit: () => session?.countEdit(),
    async control(request) {
      await started;
      return session ? session.control(request) : unavailable;
    },
    endSession: async () => session?.end(),
  };
};

type Session = Awaited<ReturnType<typeof startSession>>;

const startSession = async ({ files, log, send }: UsageParts) => {
  const warn = (message: string) => log.warn(message);
  const startedAt = Date.now();
  const loaded = await loadTelemetryState(files.usage);
  let state = loaded.state;
  let enabled = (await readAllSettings(files.settings))["telemetry.enabled"] !== false;
  let edits = 0;
  const features = new Set<string>();
  const backlog = createBacklogStore(files.usageBacklog, warn);
  await backlog.load();
  const client = createTelemetryClient({
    send,
    backlog,
    warn,
    isAllowed: () => enabled,
    installId: () => state.installId,
  });

  const actions = {
    async status() {},
    async setEnabled(request: TelemetryControlRequest) {
      enabled = request.enabled === true;
      if (!enabled) client.discard();
      await writeSetting(files.settings, "telemetry.enabled", enabled);
    },
    async regenerateId() {
      client.discard();
      state = { ...state, installId: randomUUID() };
      await writeTelemetryState(files.usage, state);
    },
    async dismissNotice() {
      state = { ...state, noticeDismissed: true };
      await writeTelemetryState(files.usage, state);
    },
  };

  client.record({
    name: "session.start",
    props: {
      version: APP_VERSION,
      os: process.platform === "darwin" ? "mac" : process.platform === "win32" ? "windows" : "linux",
      arch: process.arch === "arm64" || process.arch === "x64" ? process.arch : "other",
      locale: mainTranslator().locale,
      firstLaunch: loaded.firstLaunch,
    },
  });

  return {
    /** A feature counts once in a session. */
    record(event: UsageEvent) {
      if (event.name === "feature.use") {
        if (features.has(event.props.feature)) return;
        features.add(event.props.feature);
      }
      client.record(event);
    },
    flush: client.flush,
    countEdit() {
      edits += 1;
    },
    async control(request: TelemetryControlRequest): Promise<TelemetryControlResult> {
      if (Object.hasOwn(actions, request.action)) await actions[request.action](request);
      return { available: true, enabled, showNotice: !state.noticeDismissed };
    },
    async end() {
      const durationSec = roundDurationSec((Date.now() - startedAt) / 1000);
      client.record({ name: "session.end", props: { durationSec, editsCount: roundCount(edits) } });
      await client.flush();
      await backlog.idle();
    },
  };
};

const most = 1_000_000;

/** To the nearest ten seconds. */
export const roundDurationSec = (seconds: number): number =>
  Number.isFinite(seconds) && seconds > 0 ? Math.min(most, Math.round(seconds / 10) * 10) : 0;

/** Down to the series 1, 2, 5, 10, 20, 50, … so that a count tells no more than its size. */
export const roundCount = (count: number): number => {
  if (!Number.isFinite(count) || count < 1) return 0;
  const capped = Math.min(most, count);
  const power = 10 ** (String(Math.floor(capped)).length - 1);
  const step = [5, 2, 1].find((factor) => factor * power <= capped) ?? 1;
  return step * power;
};

interface TelemetryState {
  /** A random number for this installation; the user can have it changed. */
  installId: string;
  noticeDismissed: boolean;
}

/** Whether users of a build that counts have still to be told so. */
export const isNoticeDue = async (file: string): Promise<boolean> =>
  !(await readTelemetryState(file))?.noticeDismissed;

const isUuid = (value: unknown): value is string =>
  typeof value === "string" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value);

const writeTelemetryState = (file: string, state: TelemetryState): Promise<void> =>
  writeInTurn(file, toJson(state));

/** The stored state; where there is none, a fresh one is written and this run counts as the first launch. */
const loadTelemetryState = async (file: string): Promise<{ state: TelemetryState; firstLaunch: boolean }> => {
  const stored = await readTelemetryState(file);
  if (stored) return { state: stored, firstLaunch: false };
  const state = { installId: randomUUID(), noticeDismissed: false };
  await writeTelemetryState(file, state);
  return { state, firstLaunch: true };
};

/** Null when none is stored, or none that can be read. */
const readTelemetryState = async (file: string): Promise<TelemetryState | null> => {
  const stored = parseJson(await readTextOrNull(file).catch(() => null));
  if (!isRecord(stored) || !isUuid(stored.installId)) return null;
  return { installId: stored.installId, noticeDismissed: stored.noticeDismissed === true };
};
