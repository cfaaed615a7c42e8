import {
  discardRecoveries,
  type RestoredDocument,
  recoveriesNewestFirst,
  recoveryOfFile,
  restoreNewestRecovery,
  restoreOneRecovery,
} from "../../editing/index.ts";
import { reportFailure } from "../errors.ts";
import { windowStore } from "../window-store.ts";

export const dismissRecoveries = (): void => windowStore.setState({ recoveries: null });

/**
 * Opens the newest unsaved work that a crash left behind, and says when even newer work is damaged. The start
 * screen offers the rest when it shows again.
 */
export async function restoreRecovery(): Promise<void> {
  // A double click means one of them.
  dismissRecoveries();
  await showRestored(restoreNewestRecovery);
}

/** Asks whether to go on with the unsaved changes that a crash left behind of the file that was just opened. */
export async function offerNewerWork(path: string): Promise<void> {
  const newerWork = await recoveryOfFile(path);
  if (newerWork) windowStore.setState({ newerWork });
}

export const keepNewerWorkForLater = (): void => windowStore.setState({ newerWork: null });

/** The answer "Restore" to `offerNewerWork`. */
export async function restoreNewerWork(): Promise<void> {
  const { newerWork } = windowStore.getState();
  keepNewerWorkForLater();
  if (newerWork) await showRestored(() => restoreOneRecovery(newerWork));
}

async function showRestored(restore: () => Promise<RestoredDocument | null>): Promise<void> {
  try {
    const restored = await restore();
    if (!restored) return;
    const others = recoveriesNewestFirst();
    const recoveries = others.length > 0 ? others : null;
    windowStore.setState({ error: null, isStartScreen: false, recoveries });
    console.info(`[autosave] restored ${restored.key}${restored.filePath ? ` of ${restored.filePath}` : ""}`);
    if (restored.failure) reportRestoreFailure(restored.failure);
  } catch (error) {
    reportRestoreFailure(error);
  }
}

const reportRestoreFailure = (error: unknown): void =>
  reportFailure("[autosave] failed to restore:", "app.error.restoreFailed", error);

export async function discardAllRecoveries(): Promise<void> {
  await discardRecoveries();
  dismissRecoveries();
}
