/*
 * Browser tests that drive the bend and whammy dialogs as a user would and then read the result
 * from the score store. Each test opens a short song, sets up the curve or selection it needs, and
 * only then draws the dialog. Edits go through clicks, lists and keys, and the expectations look
 * at the model, not at the drawing.
 */
import { type Bend, getBeat, type Whammy, type WhammyPoint } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { scoreStore, setBend, setWhammy } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { BendEditorDialog, WhammyEditorDialog } from "./curves.tsx";

startAfresh();

/**
 * Reads the store on every call, so it has to be called again after an edit to see the new model.
 */
const beat = () => getBeat(scoreStore.getState().model, scoreStore.getState().selection.focus);
const apply = () => page.getByRole("button", { name: "Apply" }).click();
/**
 * The list button is found by a part of its name, but the option needs the exact one, or a longer
 * label containing the same word would match too.
 */
const choose = async (list: string, name: string) => {
  await page.getByRole("button", { name: list }).click();
  await page.getByRole("option", { name, exact: true }).click();
};

/**
 * Short form for curves: [30, 8] stands for offset 30 and 8 quarter tones.
 */
const points = (...points: readonly [offset: number, quarterTones: number][]) =>
  points.map(([offset, quarterTones]) => ({ offset, quarterTones }));
/** Where a column and a quarter tone cross. */
const crossing = (column: number, quarterTones: number) => ({
  position: { x: 28 + column * 24, y: 28 + (12 - quarterTones) * 24 },
});

// Each case gives the bend before, the edit and the bend expected. Columns are 24 pixels and 5
// offsets apart: crossing(6, 8) is x 172, y 124, and yields offset 30. Offset 17 lies between
// columns 3 and 4, so the click on column 3 replaces it with 15. The click at (2, 2) is left of
// and above the first crossing and counts as column 0, 12 quarter tones. Edits on the grid make
// the type "custom"; choosing a type leaves the points alone.
test.each<[string, Bend, (grid: ReturnType<typeof page.getByRole>) => Promise<void>, Bend]>([
  [
    "a click adds a point",
    { type: "bend", points: points([0, 0], [60, 4]) },
    (grid) => grid.click(crossing(6, 8)),
    { type: "custom", points: points([0, 0], [30, 8], [60, 4]) },
  ],
  [
    "a click replaces an imported point between two columns",
    { type: "custom", points: points([0, 0], [17, 4], [60, 4]) },
    (grid) => grid.click(crossing(3, 2)),
    { type: "custom", points: points([0, 0], [15, 2], [60, 4]) },
  ],
  [
    "a click beside the lines counts for the nearest",
    { type: "bend", points: points([0, 0], [60, 4]) },
    (grid) => grid.click({ position: { x: 2, y: 2 } }),
    { type: "custom", points: points([0, 12], [60, 4]) },
  ],
  [
    "a double click removes a point",
    { type: "bendRelease", points: points([0, 0], [30, 4], [60, 0]) },
    (grid) => grid.dblClick(crossing(6, 4)),
    { type: "custom", points: points([0, 0], [60, 0]) },
  ],
  [
    "two points stay",
    { type: "bend", points: points([0, 0], [60, 4]) },
    (grid) => grid.dblClick(crossing(12, 6)),
    { type: "custom", points: points([0, 0], [60, 6]) },
  ],
  [
    "another type keeps the points",
    { type: "bendRelease", points: points([0, 0], [30, 4], [60, 0]) },
    () => choose("Bend type", "Hold"),
    { type: "hold", points: points([0, 0], [30, 4], [60, 0]) },
  ],
])("bend: %s", async (_, before, edit, after) => {
  open("q");
  // Applied before the dialog is drawn, so that the dialog opens with this bend.
  scoreStore.apply(setBend(before));
  show(<BendEditorDialog />);
  await edit(page.getByRole("img", { name: "Bend curve editing grid" }));
  await apply();
  expect(beat()?.notes[0]?.bend).toEqual(after);
});

// With no preset pressed, Enter has to store the curve the dialog starts with, which ends at 4
// quarter tones; "half" ends at 2.
test.each([
  ["the bend that it opens with", [], 4],
  ["the preset that was chosen", ["half"], 2],
])("Enter applies %s", async (_, presets, quarterTones) => {
  open("q");
  show(<BendEditorDialog />);
  for (const name of presets) await page.getByRole("button", { name }).click();
  // The key goes to whatever has the focus, so wait until that is inside the dialog, or Enter
  // would land elsewhere.
  await expect.poll(() => document.activeElement?.closest('[role="dialog"]')).not.toBeNull();
  await userEvent.keyboard("{Enter}");
  expect(beat()?.notes[0]?.bend?.points.at(-1)).toEqual({ offset: 60, quarterTones });
});

test("a grace note has a bend of its own", async () => {
  const plain = song("q");
  const grace = { type: "beforeBeat", duration: "eighth", notes: [{ string: 1, fret: 2 }] } as const;
  const [track] = plain.tracks;
  const [main] = track!.bars[0]!.voices[0]!.beats;
  // Keeps the parsed beat and adds the grace note to it; the track is left with this one bar,
  // voice and beat.
  const bars = [{ voices: [{ beats: [{ ...main!, grace }] }] }];
  open({ ...plain, tracks: [{ ...track!, bars }] }, { isGrace: true });
  show(<BendEditorDialog />);
  // There is no bend to clear yet. query() gives null at once, where an action on the locator
  // would wait for the button.
  expect(page.getByRole("button", { name: "Clear Bend" }).query()).toBeNull();
  await page.getByRole("button", { name: "half" }).click();
  await apply();
  expect(beat()).toMatchObject({ notes: [{}], grace: { notes: [{ bend: { type: "bend" } }] } });
  // Needed besides the match above, because toMatchObject ignores extra properties and would let a
  // bend on the main note pass.
  expect(beat()?.notes[0]?.bend).toBeUndefined();
});

test("several notes are bent together, which the editor says, and lose their bends together", async () => {
  open("q@1:3,2:5 q");
  scoreStore.apply(setBend({ type: "bend", points: points([0, 0], [60, 2]) }));
  const { focus } = scoreStore.getState().selection;
  // The bend was applied before this, under the narrower selection. Moving the anchor to the
  // second beat while the focus stays makes the selection span both beats, three notes in all.
  scoreStore.setSelection({ anchor: { ...focus, beatIndex: 1 }, focus });
  show(<BendEditorDialog />);
  await expect.element(page.getByText("Changes 3 notes.")).toBeVisible();
  await page.getByRole("button", { name: "Clear Bend" }).click();
  // Compares the whole model with a freshly parsed song, so a bend left on any note would fail.
  expect(scoreStore.getState().model).toEqual(song("q@1:3,2:5 q"));
});

/**
 * Rises and stops at offset 20, unlike the standard dive, which falls until 60. That shows whether
 * the dialog kept the points or built new ones.
 */
const up: readonly WhammyPoint[] = [
  { offset: 0, value: 0 },
  { offset: 20, value: 3 },
];
/**
 * The field is looked up by role alone, so this works only while the page has a single spin
 * button.
 */
const setDepth = async (depth: string) => {
  await page.getByRole("spinbutton").fill(depth);
  await userEvent.keyboard("{Enter}");
};

// Null means that the beat starts without a whammy curve. Depths are entered as positive numbers
// and stored as negative values: 6 becomes −6 at offset 60, and the default whole tone is −4.
test.each<[string, Whammy | null, () => Promise<void>, Whammy]>([
  [
    "a new one is a dive by a whole tone",
    null,
    async () => {},
    { type: "dive", points: [up[0]!, { offset: 60, value: -4 }] },
  ],
  ["an untouched curve stays", { type: "dive", points: up }, async () => {}, { type: "dive", points: up }],
  [
    "another depth makes a standard shape",
    { type: "dive", points: up },
    () => setDepth("6"),
    { type: "dive", points: [up[0]!, { offset: 60, value: -6 }] },
  ],
  [
    "a custom curve comes back",
    { type: "custom", points: up },
    async () => {
      // Switching to another type and back has to restore the imported points, not leave those of
      // the dip.
      await choose("Whammy type", "Dip");
      await choose("Whammy type", "Custom (imported)");
    },
    { type: "custom", points: up },
  ],
])("whammy: %s", async (_, before, edit, after) => {
  open("q");
  if (before) scoreStore.apply(setWhammy(before));
  show(<WhammyEditorDialog />);
  await edit();
  await apply();
  expect(beat()?.whammy).toEqual(after);
});
