import { discardRecoveries, restoreNewestRecovery } from "../../editing/index.ts";
import { reportFailure } from "../errors.ts";
import { windowStore } from "../window-store.ts";

export const dismissRecoveries = (): void => windowStore.setState({ recoveries: null });

/** Opens the newest unsaved work that a crash left behind, and says when even newer work is damaged. */
export async function restoreRecovery(): Promise<void> {
  try {
    const restored = await restoreNewestRecovery();
    if (restored) {
      windowStore.setState({ error: null, isStartScreen: false });
      console.info(
        `[autosave] restored ${restored.key}${restored.filePath ? ` of ${restored.filePath}` : ""}`,
      );
      if (restored.failure) reportRestoreFailure(restored.failure);
    }
  } catch (error) {
    reportRestoreFailure(error);
  }
  dismissRecoveries();
}

const reportRestoreFailure = (error: unknown): void =>
  reportFailure("[autosave] failed to restore:", "app.error.restoreFailed", error);

export async function discardAllRecoveries(): Promise<void> {
  await discardRecoveries();
  dismissRecoveries();
}
