import { APP_VERSION } from "@quavrelle/bridge";
import type { Translator } from "@quavrelle/i18n";
import type { LogFacility, MessageOptions, Shell, UpdateClient } from "@quavrelle/shell/api";
import type { DataFiles } from "./build.ts";
import { atomicWriteFile, withFileLock } from "./files/atomic-write.ts";
import { isRecord, parseJson, readTextOrNull, toJson } from "./files/read.ts";
import { mainTranslator } from "./locale.ts";
import type { Usage } from "./telemetry/usage.ts";

const firstCheckAfter = 10_000;

/** Looks for newer versions: once a day by itself, and whenever the user asks. */
export const createUpdates = (
  { dialogs, log }: Shell,
  client: UpdateClient,
  { updateState }: DataFiles,
  usage: Usage,
) => {
  const check = createCheckCoordinator(async (interactive) => {
    const outcome = await runUpdateCheck({
      interactive,
      skippedVersion: (await readUpdateState(updateState)).skippedVersion,
      runningVersion: APP_VERSION,
      translator: mainTranslator(),
      check: () => client.check(),
      download: () => client.download(),
      quitAndInstall: () => client.quitAndInstall(),
      message: (options) => dialogs.message(options),
      reportError: (message, error) => log.warn(message, error),
      skipVersion: (version) => void writeUpdateState(updateState, log, { skippedVersion: version }),
    });
    const result = outcome === "up-to-date" || outcome === "failed" ? outcome : "available";
    usage.record({ name: "update.check", props: { result } });
    return outcome;
  });

  const checkAutomatically = async () => {
    const now = Date.now();
    if (!isAutoCheckDue((await readUpdateState(updateState)).lastAutoCheckAt, now)) return;
    await writeUpdateState(updateState, log, { lastAutoCheckAt: now });
    await check(false);
  };

  return {
    checkInteractively: () => void check(true).catch((error) => log.warn("[update] check failed", error)),
    schedule() {
      setTimeout(
        () => checkAutomatically().catch((error) => log.warn("[update] automatic check failed", error)),
        firstCheckAfter,
      ).unref();
    },
  };
};

export type CheckOutcome = "up-to-date" | "failed" | "skipped" | "declined" | "installing" | "deferred";

export interface CheckParts {
  /** The user asked for the check, and wants to hear of it whatever comes out. */
  interactive: boolean;
  skippedVersion: string | null;
  runningVersion: string;
  translator: Translator;
  /** The version that the feed offers. */
  check: () => Promise<{ version: string } | null>;
  download: () => Promise<void>;
  quitAndInstall: () => void;
  /** Shows a message box and gives the index of the pressed button. */
  message: (options: MessageOptions) => Promise<number>;
  reportError: (message: string, error: unknown) => void;
  skipVersion: (version: string) => void;
}

/** One check for a newer version, with all that the user is asked on the way. */
export const runUpdateCheck = async (parts: CheckParts): Promise<CheckOutcome> => {
  const { interactive, runningVersion, translator, message } = parts;
  const { t } = translator;

  const inform = async (text: string, detail: string) => {
    const box = { type: "info", buttons: [t("common.ok")], defaultButton: 0, closeButton: 0 } as const;
    await message({ ...box, message: text, detail });
  };
  const accepts = async (text: string, detail: string, button: string, isUnasked: boolean) => {
    const buttons = [button, t("update.button.later")];
    const box = { type: "question", buttons, defaultButton: 0, closeButton: 1, isUnasked } as const;
    return (await message({ ...box, message: text, detail })) === 0;
  };
  const fail = async (error: unknown, tellUser: boolean): Promise<CheckOutcome> => {
    parts.reportError("[update] check failed", error);
    if (tellUser)
      await inform(
        t("update.failed"),
        isOffline(error) ? t("update.failed.detail") : (error as Error).message,
      );
    return "failed";
  };

  let version: string | undefined;
  try {
    version = (await parts.check())?.version;
  } catch (error) {
    return fail(error, interactive);
  }
  if (!version || !isNewer(version, runningVersion)) {
    if (interactive)
      await inform(t("update.upToDate"), t("update.upToDate.detail", { version: runningVersion }));
    return "up-to-date";
  }
  if (!interactive && version === parts.skippedVersion) return "skipped";
  const wanted = await accepts(
    t("update.available", { version }),
    t("update.available.detail"),
    t("update.button.download"),
    !interactive,
  );
  if (!wanted) {
    if (!interactive) parts.skipVersion(version);
    return "declined";
  }
  try {
    await parts.download();
  } catch (error) {
    return fail(error, true);
  }
  // The download took its time.
  const restart = await accepts(
    t("update.ready"),
    t("update.ready.detail"),
    t("update.button.restart"),
    true,
  );
  if (!restart) return "deferred";
  parts.quitAndInstall();
  return "installing";
};

/** Whether `fetch` has reached nobody: it then names what the network said. Other errors of this kind are faults of ours. */
const isOffline = (error: unknown): boolean =>
  error instanceof TypeError && error.cause instanceof Error && !(error.cause instanceof TypeError);

/**
 * Compares version texts such as "1.10.0" and "1.9.2" number by number. A text after "-" marks a
 * version before the plain one.
 */
export const isNewer = (offered: string, running: string): boolean => {
  const parse = (version: string) => {
    const [numbers = "", ...before] = version.replace(/^v/, "").split("+")[0]!.split("-");
    return { numbers: numbers.split(".").map(Number), before: before.join("-") };
  };
  const [a, b] = [parse(offered), parse(running)];
  if (![...a.numbers, ...b.numbers].every(Number.isInteger)) return false;
  for (let index = 0; index < Math.max(a.numbers.length, b.numbers.length); index += 1) {
    const difference = (a.numbers[index] ?? 0) - (b.numbers[index] ?? 0);
    if (difference) return difference > 0;
  }
  if (!a.before || !b.before) return !a.before && !!b.before;
  return a.before.localeCompare(b.before, "en", { numeric: true }) > 0;
};

type Run = (interactive: boolean) => Promise<CheckOutcome>;

/**
 * Merges checks that would run at once. A check that the user asks for waits for an automatic one to end,
 * and then has its own say.
 */
export const createCheckCoordinator = (run: Run): Run => {
  let running: { interactive: boolean; outcome: Promise<CheckOutcome> } | null = null;
  return (interactive) => {
    if (running && (running.interactive || !interactive)) return running.outcome;
    const before = running?.outcome.catch(() => {}) ?? Promise.resolve();
    const mine = { interactive, outcome: before.then(() => run(interactive)) };
    running = mine;
    const forget = () => {
      if (running === mine) running = null;
    };
    mine.outcome.then(forget, forget);
    return mine.outcome;
  };
};

interface UpdateState {
  /** When the last automatic check started, in milliseconds. */
  lastAutoCheckAt: number | null;
  /** The version that the user didn't want when it was offered unasked. */
  skippedVersion: string | null;
}

const day = 86_400_000;

export const parseUpdateState = (value: unknown): UpdateState => {
  const { lastAutoCheckAt, skippedVersion } = isRecord(value) ? value : {};
  return {
    lastAutoCheckAt: Number.isFinite(lastAutoCheckAt) ? (lastAutoCheckAt as number) : null,
    skippedVersion: typeof skippedVersion === "string" ? skippedVersion : null,
  };
};

/** Whatever can't be read counts as never checked and nothing skipped. */
const readUpdateState = async (file: string): Promise<UpdateState> =>
  parseUpdateState(parseJson(await readTextOrNull(file).catch(() => null)));

/** Changes some fields; a failure is only logged. */
const writeUpdateState = (file: string, log: LogFacility, fields: Partial<UpdateState>): Promise<void> =>
  withFileLock(file, async () => {
    await atomicWriteFile(file, toJson({ ...(await readUpdateState(file)), ...fields }));
  }).catch((error) => log.warn("[update] could not persist the update state", error));

/** Once a day; a stamp in the future means that the clock was set back. */
export const isAutoCheckDue = (last: number | null, now: number): boolean =>
  last === null || last > now || now - last >= day;
