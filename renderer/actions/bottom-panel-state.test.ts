import type { ConversionWarning } from "@quavrelle/model";
import { expect, test } from "vitest";
import { bottomPanelState } from "./bottom-panel-state.ts";

test("new import warnings hold the bottom panel open until they are put away", () => {
  const warnings = [{ category: "structure" } as ConversionWarning];
  const settings = { isBottomPanelOpen: false, bottomPanelTab: "pedalboard" } as const;
  expect(bottomPanelState(settings, warnings, null)).toEqual({ isOpen: true, tab: "warnings" });
  expect(bottomPanelState(settings, warnings, [...warnings])).toMatchObject({ isOpen: true });
  expect(bottomPanelState(settings, warnings, warnings)).toEqual({ isOpen: false, tab: "pedalboard" });
  expect(bottomPanelState(settings, [], null)).toMatchObject({ isOpen: false });
});
