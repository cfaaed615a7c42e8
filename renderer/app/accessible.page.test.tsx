/*
 * Runs axe over the mounted window in the light and the dark theme: on the start screen, around
 * three kinds of track and in a list of dialogs. Each test mounts a window of its own. Those
 * beyond the start screen first open a small band and wait for the score view, then collect the
 * violations and expect none.
 */
import { song } from "@quavrelle/model/testing";
import axe from "axe-core";
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { selectTrack } from "../editing/index.ts";
import { showDocument } from "../files/index.ts";
import { dialogStore, openDialog, type SettingsTab, uiSettingsStore, windowStore } from "../state/index.ts";
import { mountWindow } from "./testing/mount-window.tsx";

let unmount: () => Promise<void>;
beforeEach(async () => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  ({ unmount } = await mountWindow(null));
});
afterEach(async () => {
  // The open dialog and the theme live in a store and on the root element, outside the mounted
  // window, so they are reset by hand for the next test.
  dialogStore.setState({ open: null });
  document.documentElement.dataset.theme = "light";
  await unmount();
  // Last, so that the console stays quiet during unmounting too.
  vi.restoreAllMocks();
});

/**
 * Tries again until hold neither throws nor rejects; after 30 seconds the test fails.
 */
const eventually = (hold: () => void | Promise<void>) => vi.waitFor(hold, { timeout: 30_000 });

/** Opens a band with the cursor in one of its tracks, and its instrument under the score. */
async function openBand(trackIndex: number): Promise<void> {
  await act(async () => {
    // The order of the lines gives the track indexes: 0 is the guitar, 1 the drums, 2 the piano.
    showDocument(song("guitar: q@1:5 q h\ndrums: q@0,5 q h\npiano: q@C4,E4 q h"));
    selectTrack(trackIndex);
    uiSettingsStore.openBottomPanel("fretboard");
  });
  await eventually(() => expect(windowStore.getState().scoreView).not.toBeNull());
}

/** What axe finds in the whole window, in both themes. */
async function faults(): Promise<unknown[]> {
  const found: unknown[] = [];
  for (const theme of ["light", "dark"]) {
    document.documentElement.dataset.theme = theme;
    // Colours halfway through a transition would distort the contrast check. It is allSettled
    // because finished rejects when an animation is cancelled.
    await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
    const { violations } = await axe.run(document, {
      rules: {
        // F6 leads through the parts of the window.
        region: { enabled: false },
        // Some icons are letters, which say less than the names of their buttons.
        "label-content-name-mismatch": { enabled: false },
      },
    });
    // Each entry has the theme, the rule's id and the HTML of the elements concerned, so that a
    // failed comparison with [] shows where to look.
    found.push(...violations.map(({ id, nodes }) => [theme, id, ...nodes.map(({ html }) => html)]));
  }
  return found;
}

test("axe finds nothing on the start screen", async () => expect(await faults()).toEqual([]));

test.each([
  ["a guitar", 0],
  ["drums", 1],
  ["a piano", 2],
])("axe finds nothing around %s", async (_, trackIndex) => {
  await openBand(trackIndex);
  expect(await faults()).toEqual([]);
});

/**
 * Returns a function, so that the dialog opens inside the test's act and not while the table is
 * built.
 */
const openSettings = (tab: SettingsTab) => () => openDialog("settings", { tab });

test.each<[string, () => void]>([
  ["bend", () => openDialog("bend")],
  ["whammy", () => openDialog("whammy")],
  ["tuplet", () => openDialog("tuplet")],
  ["section", () => openDialog("section")],
  ["signatures", () => openDialog("timeKey")],
  ["tuning", () => openDialog("tuning")],
  ["track properties", () => openDialog("trackProps", { trackIndex: 0 })],
  ["PDF", () => openDialog("pdf")],
  ["about", () => openDialog("about")],
  ["licences", () => openDialog("licenses")],
  ["tuner", () => openDialog("tuner")],
  ["recording", () => openDialog("record")],
  ["calibration", () => openDialog("calibration", { origin: "palette" })],
  ["general settings", openSettings("general")],
  ["display settings", openSettings("display")],
  ["audio settings", openSettings("audio")],
  ["AI clients", openSettings("integration")],
  ["shortcuts", openSettings("shortcuts")],
])("axe finds nothing in the dialog: %s", async (_, open) => {
  await openBand(0);
  await act(async () => open());
  await eventually(() => expect(document.querySelector('[role="dialog"]')).not.toBeNull());
  // Whether it scrolls, and so takes the keys itself, shows only once it has been drawn.
  await eventually(async () => expect(await faults()).toEqual([]));
});
