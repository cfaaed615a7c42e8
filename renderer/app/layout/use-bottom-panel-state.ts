/*
 * Gathers the inputs of bottomPanelState from three stores.
 */
import { useStore } from "zustand";
import { scoreStore } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { bottomPanelState } from "../bottom-panel-state.ts";
import { windowStore } from "../window-store.ts";

/** `bottomPanelState` of this moment, for components. */
export function useBottomPanelState(): ReturnType<typeof bottomPanelState> {
  // Each input has its own subscription, so a change in any of them computes the result anew. An
  // input added to bottomPanelState needs one here too, or components would show an outdated
  // state.
  const isBottomPanelOpen = useStore(uiSettingsStore, (state) => state.isBottomPanelOpen);
  const bottomPanelTab = useStore(uiSettingsStore, (state) => state.bottomPanelTab);
  const importWarnings = useStore(scoreStore, (state) => state.importWarnings);
  const dismissedWarnings = useStore(windowStore, (state) => state.dismissedWarnings);
  return bottomPanelState({ isBottomPanelOpen, bottomPanelTab }, importWarnings, dismissedWarnings);
}
