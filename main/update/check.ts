import type { Translator } from "@quavrelle/i18n";
import type { MessageOptions } from "@quavrelle/shell/api";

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
  const accepts = async (text: string, detail: string, button: string) => {
    const buttons = [button, t("update.button.later")];
    const box = { type: "question", buttons, defaultButton: 0, closeButton: 1 } as const;
    return (await message({ ...box, message: text, detail })) === 0;
  };
  const fail = async (error: unknown, tellUser: boolean): Promise<CheckOutcome> => {
    parts.reportError("[update] check failed", error);
    if (tellUser) await inform(t("update.failed"), error instanceof Error ? error.message : String(error));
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
  const restart = await accepts(t("update.ready"), t("update.ready.detail"), t("update.button.restart"));
  if (!restart) return "deferred";
  parts.quitAndInstall();
  return "installing";
};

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
