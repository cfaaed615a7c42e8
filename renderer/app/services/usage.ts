import { recordUsageOnce, startEditCounting } from "@quavrelle/bridge";
import { scoreStore } from "../../editing/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { type End, observe } from "./observe.ts";

/** Counts edits, and that the pedalboard was looked at, where the user allows it. */
export function countUsage(): readonly End[] {
  return [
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
}
