/*
 * Checks how view settings become engraving settings: which tracks remain, at what scale, and when
 * two settings count as the same.
 */
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { sameTabsEngraveSettings, tabsEngraveSettings } from "./options.ts";

const duo = song("guitar: w\nbass: w");
const settingsOf = (visibleTracks: "all" | readonly number[]) =>
  tabsEngraveSettings(duo, { visibleTracks, displayScale: 1, layoutMode: "page" });

test.each<["all" | readonly number[], readonly number[]]>([
  ["all", [0, 1]],
  [[1], [1]],
  [
    [1, 7, 0],
    [1, 0],
  ],
  [[7], [0, 1]],
])("of the tracks %o the view shows %o", (chosen, shown) => {
  // Track 7 doesn't exist in the duo, so [1, 7, 0] keeps [1, 0] and [7] falls back to both. Scale
  // is 1 × 1.2.
  expect(settingsOf(chosen)).toEqual({ scale: 1.2, layoutMode: "page", visibleTracks: shown });
});

test("the order of the tracks matters to the view", () => {
  expect(sameTabsEngraveSettings(settingsOf("all"), settingsOf([0, 1]))).toBe(true);
  expect(sameTabsEngraveSettings(settingsOf([1, 0]), settingsOf([0, 1]))).toBe(false);
});
