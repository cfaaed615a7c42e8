/*
 * Fills the welcome screen with recent files, recoverable work and the telemetry notice, and hands
 * its buttons to the document functions. Recoveries and notice are passed as null when there is
 * nothing to offer, otherwise as data with their handlers.
 */
import { getIpcClient } from "@quavrelle/bridge";
import { useStore } from "zustand";
import { dialogStore, isDialogOpen, openDialog } from "../../dialogs/frame/index.ts";
import { WelcomeScreen } from "../../welcome/index.ts";
import {
  discardAllRecoveries,
  dismissRecoveries,
  newDocument,
  openFromDialog,
  openPath,
  openSample,
  restoreRecovery,
} from "../documents/index.ts";
import { windowStore } from "../window-store.ts";

/** What stands in the window while no document is open. */
export function StartScreen() {
  // Recoveries that are null give no offer, but an empty list still gives one, with a count of 0
  // and an empty time. The latest time is the last after a plain sort, which compares as strings.
  const { recoveries, recentFiles, isTelemetryNoticeShown } = useStore(windowStore);
  const isBlocked = useStore(dialogStore, isDialogOpen);
  return (
    <WelcomeScreen
      recentFiles={recentFiles}
      onCreateNew={newDocument}
      onOpen={openFromDialog}
      onOpenRecent={openPath}
      onOpenSample={openSample}
      recovery={
        recoveries && {
          entryCount: recoveries.length,
          latestSavedAt:
            recoveries
              .map(({ savedAt }) => savedAt)
              .sort()
              .at(-1) ?? "",
          onRestore: restoreRecovery,
          onDiscard: discardAllRecoveries,
          onDismiss: dismissRecoveries,
        }
      }
      telemetryNotice={
        isTelemetryNoticeShown
          ? {
              onOpenSettings: () => openDialog("settings", { tab: "general" }),
              onDismiss: dismissTelemetryNotice,
            }
          : null
      }
      isDialogOpen={isBlocked}
    />
  );
}

async function dismissTelemetryNotice(): Promise<void> {
  // Hidden before the call, so the notice goes at once. If the call fails, the error is only
  // logged and the notice stays hidden in this window.
  windowStore.setState({ isTelemetryNoticeShown: false });
  try {
    await getIpcClient().telemetry.control({ action: "dismissNotice" });
  } catch (error) {
    console.error("[telemetry] dismiss failed:", error);
  }
}
