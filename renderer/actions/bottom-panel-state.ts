import { useStore } from "zustand";
import { scoreStore } from "../editing/index.ts";
import {
  type BottomPanelTab,
  type UiSettingsFields,
  uiSettingsStore,
  type WindowFields,
  windowStore,
} from "../state/index.ts";

type Warnings = WindowFields["dismissedWarnings"];

/** The panel as it stands: import warnings that nobody has put away yet hold it open. */
export function bottomPanelState(
  { isBottomPanelOpen, bottomPanelTab }: Pick<UiSettingsFields, "isBottomPanelOpen" | "bottomPanelTab">,
  importWarnings: NonNullable<Warnings>,
  dismissedWarnings: Warnings,
): { readonly isOpen: boolean; readonly tab: BottomPanelTab } {
  const isForced = importWarnings.length > 0 && importWarnings !== dismissedWarnings;
  return isForced ? { isOpen: true, tab: "warnings" } : { isOpen: isBottomPanelOpen, tab: bottomPanelTab };
}

const dismissWarnings = (): void =>
  windowStore.setState({ dismissedWarnings: scoreStore.getState().importWarnings });

export function closeBottomPanel(): void {
  uiSettingsStore.closeBottomPanel();
  dismissWarnings();
}

export function chooseBottomPanelTab(tab: BottomPanelTab): void {
  if (tab !== "warnings") dismissWarnings();
  uiSettingsStore.openBottomPanel(tab);
}

export function toggleBottomPanel(): void {
  const { importWarnings } = scoreStore.getState();
  const { dismissedWarnings } = windowStore.getState();
  if (bottomPanelState(uiSettingsStore.getState(), importWarnings, dismissedWarnings).isOpen)
    closeBottomPanel();
  else uiSettingsStore.toggleBottomPanel();
}

/** `bottomPanelState` of this moment, for components. */
export function useBottomPanelState(): ReturnType<typeof bottomPanelState> {
  const isBottomPanelOpen = useStore(uiSettingsStore, (state) => state.isBottomPanelOpen);
  const bottomPanelTab = useStore(uiSettingsStore, (state) => state.bottomPanelTab);
  const importWarnings = useStore(scoreStore, (state) => state.importWarnings);
  const dismissedWarnings = useStore(windowStore, (state) => state.dismissedWarnings);
  return bottomPanelState({ isBottomPanelOpen, bottomPanelTab }, importWarnings, dismissedWarnings);
}
