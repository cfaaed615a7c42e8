/*
 * Fills the start screen's lists and answers its two shortcuts. The requests run side by side, and
 * what they bring goes into the window store. Both functions return what ends them.
 */
import { getIpcClient } from "@quavrelle/bridge";
import { isComposing } from "../../controls/index.ts";
import { isDialogOpen } from "../../dialogs/frame/index.ts";
import { listRecoveries } from "../../editing/index.ts";
import { runAction } from "../actions/index.ts";
import { loadRecentFiles } from "../documents/index.ts";
import { type WindowFields, windowStore } from "../window-store.ts";

/** Fetches what the start screen shows beside its buttons. Each list appears when it is there. */
export function fillStartScreen(): () => void {
  let isOver = false;
  // An answer may come after the start screen has gone; it is then dropped, as a request under way
  // is not cancelled.
  const show = (fields: Partial<WindowFields>) => {
    if (!isOver) windowStore.setState(fields);
  };

  void loadRecentFiles();
  attempt("[autosave] failed to list entries:", async () => {
    const recoveries = await listRecoveries();
    // With nothing to recover, the field stays as it was.
    if (recoveries.length > 0) show({ recoveries });
  });
  attempt("[telemetry] status failed:", async () => {
    const { available, showNotice } = await getIpcClient().telemetry.control({ action: "status" });
    show({ isTelemetryNoticeShown: available && showNotice });
  });
  return () => {
    isOver = true;
  };
}

/**
 * Catches for each request by itself, so a failure is logged and the other one still shows its
 * result. The promise never rejects, which lets callers leave it unawaited.
 */
async function attempt(log: string, run: () => Promise<void>): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.error(log, error);
  }
}

/** New and Open by their keys. In the editor the score's key map has them. */
export function answerStartScreenKeys(): () => void {
  const listener = (event: KeyboardEvent) => {
    const key = event.key.toLowerCase();
    if (!windowStore.getState().isStartScreen || isDialogOpen() || isComposing(event)) return;
    if (!(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return;
    if (key !== "n" && key !== "o") return;
    // Comes after all the checks, so other keys keep what the browser does with them.
    event.preventDefault();
    runAction(key === "n" ? "file.new" : "file.open");
  };
  window.addEventListener("keydown", listener);
  return () => window.removeEventListener("keydown", listener);
}
