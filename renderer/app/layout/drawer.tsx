/*
 * Feeds the bottom panel from the stores and connects its tabs and jumps to the window's
 * functions. Import warnings come with the song from scoreStore, while the unsupported items and
 * the sequence port come from windowStore.
 */
import { useStore } from "zustand";
import { scoreStore } from "../../editing/index.ts";
import { BottomPanel } from "../../panels/index.ts";
import { PedalboardPanel } from "../../pedalboard/index.ts";
import { chooseBottomPanelTab, closeBottomPanel } from "../bottom-panel-state.ts";
import { jumpToAddress, jumpToBar } from "../cursor.ts";
import { windowStore } from "../window-store.ts";
import { useBottomPanelState } from "./use-bottom-panel-state.ts";

/** The bottom panel, at work on the open song. */
export function Drawer() {
  // Open state and tab come from the shared hook, so this panel and its toolbar switch cannot
  // disagree.
  const { isOpen, tab } = useBottomPanelState();
  const warnings = useStore(scoreStore, (state) => state.importWarnings);
  const unsupported = useStore(windowStore, (state) => state.unsupported);
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  const latency = useStore(windowStore, (state) => state.latency);
  return (
    <BottomPanel
      isOpen={isOpen}
      tab={tab}
      onTabChange={chooseBottomPanelTab}
      onClose={closeBottomPanel}
      warnings={warnings}
      unsupported={unsupported}
      sequencePort={sequencePort}
      pedalboard={<PedalboardPanel latency={latency} />}
      onJumpToBar={jumpToBar}
      onJumpToAddress={jumpToAddress}
    />
  );
}
