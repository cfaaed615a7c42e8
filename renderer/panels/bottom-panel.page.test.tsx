/*
 * Checks the bottom panel in a real browser: what it counts, how it lists problems, where a click
 * on one leads, and what closing leaves behind. Each test opens a song from a short text, draws
 * the panel, and then reads either the page or the cursor in the score store.
 */
import type { UnsupportedItem } from "@quavrelle/engrave";
import type { ConversionWarning } from "@quavrelle/model";
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { uiSettingsStore, windowStore } from "../state/index.ts";
import { BottomPanel } from "./bottom-panel.tsx";
import { StatusBar } from "./status-bar.tsx";

startAfresh();

// The second test puts items into the window store; without the reset they would still be counted
// in the test after it.
afterEach(windowStore.reset);

/**
 * Reads the store at each call, so it gives the cursor as it is after the click.
 */
const cursor = () => scoreStore.getState().selection.focus;

// Three quarters of 960 ticks and an eighth of 480 make 3360 of the bar's 3840, hence "Short by
// 480". The label says bar 3 where the model has barIndex 2.
test("a short bar is counted, listed and found", async () => {
  open("w | w | q q q e / w");
  show([<BottomPanel key="panel" />, <StatusBar key="status" />]);
  await expect.element(page.getByRole("tab", { name: "Warnings 1" })).toBeVisible();
  await page.getByRole("button", { name: "Bar length 1" }).click();
  await page.getByRole("button", { name: "Tr1 Guitar / bar 3 Short by 480 ticks (1 Eighth Note)" }).click();
  expect(cursor()).toMatchObject({ trackIndex: 0, barIndex: 2, voiceIndex: 0, beatIndex: 0 });
});

test("import warnings and what is not drawn stand under their categories", async () => {
  open("w | w");
  const warning = { sampleLocations: [], count: 1 };
  const warnings: ConversionWarning[] = [
    { ...warning, category: "approximated", code: "articulation-unknown", params: { id: 83 } },
    { ...warning, category: "structure", code: "no-master-bars", count: 3 },
  ];
  // Counted from zero: barIndex 1 shows up as "bar 2" in the list. The row's text "bar 22
  // occurrences" is that place followed directly by "2 occurrences".
  const place = { trackIndex: 0, barIndex: 1, voiceIndex: 0, beatIndex: 0 };
  // Here, as in the warnings above, the entries are given in another order than the expected list,
  // which shows that the panel sorts by category. A count of 1 isn't written out.
  const unsupported: UnsupportedItem[] = [
    { category: "layout", code: "bar-display-scale", count: 1, locations: [] },
    { category: "notation", code: "triplet-feel", count: 2, locations: [place] },
  ];
  scoreStore.setState({ importWarnings: warnings });
  windowStore.setState({ unsupported });
  show(<BottomPanel />);
  const texts = [...document.querySelectorAll(".warnings :is(h3, h4, .warn-row)")].map(
    (row) => row.textContent,
  );
  expect(texts).toEqual([
    "Conversion Warnings",
    "Structure",
    "The file has no bars; created one empty bar.3 occurrences",
    "Approximated / Rounded",
    "Approximated an unknown percussion ID 83.",
    "Not Drawn",
    "Notation",
    "The triplet feel (swing) indication is not drawn.Tr1 Guitar / bar 22 occurrences",
    "Layout",
    "Manual bar widths are not applied here, because this system does not break where they were set.",
  ]);
  // The pattern fits the text of three rows, but a click needs exactly one match. So it also
  // proves that only the row with a location is a button.
  const rows = page.getByRole("button", { name: /drawn|Manual|Approximated/ });
  await rows.click();
  expect(cursor()).toMatchObject(place);
});

test("closed, the tabs remain, and none of them is chosen", async () => {
  open("drums: w");
  uiSettingsStore.closeBottomPanel();
  show(<BottomPanel />);
  expect(page.getByRole("tab", { selected: true }).query()).toBeNull();
  await page.getByRole("tab", { name: "Drum Pads" }).click();
  await expect.element(page.getByRole("tab", { selected: true })).toHaveTextContent("Drum Pads");
  await page.getByRole("tab", { name: "Warnings" }).click();
  await expect.element(page.getByText("This file has no warnings.")).toBeVisible();
});
