import { type EditCommand, getBeat } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { deleteBar, deleteBeat, insertBar, moveTrack, scoreStore, toggleDot } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { dialogStore, openDialog } from "../state/index.ts";
import { Edited } from "./edited.tsx";

startAfresh();

/** A dialog that dots the half under the cursor: the only one of the song. */
beforeEach(() => {
  open("bass: w | w\nguitar: w | q h q", { trackIndex: 1, barIndex: 1, beatIndex: 1 });
  openDialog("tuplet");
  show(
    <Edited find={(model, { focus }) => getBeat(model, focus)}>
      {(_, finish) => (
        <button type="button" onClick={() => finish(toggleDot())}>
          Dot it
        </button>
      )}
    </Edited>,
  );
});

const dotted = () =>
  scoreStore
    .getState()
    .model.tracks.flatMap(({ bars }) => bars.flatMap(({ voices }) => voices.flatMap(({ beats }) => beats)))
    .filter(({ dots }) => dots);

const editAt = (barIndex: number, beatIndex: number, command: EditCommand) => {
  const place = { trackIndex: 1, barIndex, voiceIndex: 0, beatIndex, string: 1 };
  scoreStore.setSelection({ anchor: place, focus: place });
  expect(scoreStore.apply(command)).toBe(true);
};

const revise = (bars: string) =>
  scoreStore.replaceDocument(song(`bass: w | w\nguitar: ${bars}`), { isRevised: true });

test.each([
  ["a bar is inserted before it", () => editAt(0, 0, insertBar())],
  ["the beat before it is deleted", () => editAt(1, 0, deleteBeat())],
  ["its track moves", () => editAt(0, 0, moveTrack(1, -1))],
  ["a revised song divides the beat before it", () => revise("w | e e h q")],
])("a dialog edits what it was opened on, although %s", async (_, edit) => {
  edit();
  await page.getByRole("button", { name: "Dot it" }).click();
  expect(dotted()).toMatchObject([{ duration: "half" }]);
});

test.each([
  ["its bar is deleted", () => editAt(1, 1, deleteBar())],
  ["its beat is deleted", () => editAt(1, 1, deleteBeat())],
  ["a revised song has no beat there", () => revise("w | h h")],
  ["another song is opened", () => scoreStore.replaceDocument(song("w | q h q\nw | q h q"))],
])("a dialog closes when %s", async (_, edit) => {
  edit();
  await expect.poll(() => dialogStore.getState().open).toBeNull();
});
