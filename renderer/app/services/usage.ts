import { recordUsageOnce, startEditCounting } from "@quavrelle/bridge";
import { scoreStore } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { observe } from "./observe.ts";

/** Counts edits, and that the pedalboard was looked at, where the user allows it. */
export function countUsage(): () => void {
  const ends = [
    startEditCounting(scoreStore.subscribe),
    observe(
      uiSettingsStore,
      ({ isBottomPanelOpen, bottomPanelTab }) => isBottomPanelOpen && bottomPanelTab === "pedalboard",
      (isShown) => {
        if (isShown)
          recordUsageOnce("feature:pedalboard", { name: "feature.use", props: { feature: "pedalboard" } });
      },
    ),
  ];
  return () => {
    for (const end of ends) end();
  };
}
