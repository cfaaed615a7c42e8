import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../../controls/testing/controls-testing.tsx";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { plugInGuitar } from "../testing/fake-guitar.ts";
import { playPlucks } from "../testing/plucks.ts";
import { TunerDialog } from "./tuner-dialog.tsx";

startAfresh();

test("a bass is tuned as it is, down to its lowest string", async () => {
  const guitar = await plugInGuitar();
  open("bass: w");
  // While the input is off, the dialog shows a notice in place of the reading.
  audioInputStore.setEnabled(true);
  show(<TunerDialog getEngine={() => guitar.engine} />);
  await expect.element(page.getByText("Play one string at a time…")).toBeVisible();
  // Each pluck lasts 4 s, the same as the spacing of the rounds, so they follow one another
  // without a gap.
  const pluck = playPlucks([{ at: 0, midi: 28, cents: -20 }], 4) as Float32Array<ArrayBuffer>;
  // Again and again: a busy page looks when it can.
  for (let round = 0; round < 5; round += 1) guitar.play(pluck, guitar.context.currentTime + 4 * round);
  await expect.element(page.getByText("Flat", { exact: true })).toBeVisible();
  await expect.element(page.getByText("E1", { exact: true })).toBeVisible();
  // The spoken text changes only on a timer of 1.5 s, so this relies on `expect.element` trying
  // again. The minus is the typographic one that `formatCents` writes, not a hyphen.
  await expect.element(page.getByRole("status")).toHaveTextContent(/^E1 −(19|20|21) cents. Flat$/);
});
