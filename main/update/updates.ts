/*
 * Ties the update check to the program's dialogs, log, usage record and state file. Asked-for and
 * automatic checks go through one coordinator, so two never run at once. The automatic one first
 * reads its last stamp from the state file.
 */
import { APP_VERSION } from "@quavrelle/bridge";
import type { Shell, UpdateClient } from "@quavrelle/shell/api";
import type { DataFiles } from "../data-files.ts";
import { mainTranslator } from "../locale.ts";
import type { Usage } from "../telemetry/usage.ts";
import { runUpdateCheck } from "./check.ts";
import { createCheckCoordinator } from "./coordinator.ts";
import { isAutoCheckDue, readUpdateState, writeUpdateState } from "./state.ts";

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
      // Not awaited, since a failed write is logged inside and never rejects.
      skipVersion: (version) => void writeUpdateState(updateState, log, { skippedVersion: version }),
    });
    // Skipped, declined, deferred and installing all mean that a newer version was found.
    const result = outcome === "up-to-date" || outcome === "failed" ? outcome : "available";
    usage.record({ name: "update.check", props: { result } });
    return outcome;
  });

  const checkAutomatically = async () => {
    const now = Date.now();
    // A stamp 23 hours old gives 82,800,000 ms, less than a day, and ends here.
    if (!isAutoCheckDue((await readUpdateState(updateState)).lastAutoCheckAt, now)) return;
    // Stamped before the check, so a failed one also waits a day.
    await writeUpdateState(updateState, log, { lastAutoCheckAt: now });
    await check(false);
  };

  return {
    // Failed checks and downloads resolve as "failed"; this catches other errors, such as a
    // rejected message box.
    checkInteractively: () => void check(true).catch((error) => log.warn("[update] check failed", error)),
    schedule() {
      // `unref` keeps the waiting timer from holding the process open.
      setTimeout(
        () => checkAutomatically().catch((error) => log.warn("[update] automatic check failed", error)),
        firstCheckAfter,
      ).unref();
    },
  };
};
