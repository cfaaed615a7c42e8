import { type CursorPosition, collapseTo, type Selection } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
import { scoreStore } from "../editing/index.ts";
import { startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore, type SequencePort, windowStore } from "../state/index.ts";
import { PlayerControls } from "./toolbar.tsx";

startAfresh();
beforeEach(() => windowStore.setState({ isStartScreen: false }));
afterEach(windowStore.reset);

const button = (name: string) => page.getByRole("button", { name, exact: true });

/** A port that notes what is asked of it. */
function fakePort() {
  const calls: string[] = [];
  const port = new Proxy({} as SequencePort, {
    get: (_, name) => (value?: unknown) => void calls.push([name, value].filter(Boolean).join(" ")),
  });
  return { port, calls };
}

test("speed and switches chosen before anything can play hold once it can", async () => {
  show(<PlayerControls />);
  for (const name of ["Play from Start", "Play / Pause (Space)", "Stop", "Play from Cursor (Enter)"]) {
    await expect.element(button(name)).toBeDisabled();
  }
  await button("Tempo multiplier ×1.00").click();
  await page.getByRole("option", { name: "×0.50" }).click();
  await button("Count-in").click();
  await expect.element(button("Count-in")).toHaveAttribute("aria-pressed", "true");

  const { port, calls } = fakePort();
  windowStore.setState({ sequencePort: port });
  await expect.poll(() => calls).toEqual(["setSpeed 0.5"]);
  playbackStore.setPlaybackSpeed(2);
  await expect.poll(() => calls.at(-1)).toBe("setSpeed 2");
});

test("play from start stops first, which returns to the start", async () => {
  const { port, calls } = fakePort();
  windowStore.setState({ sequencePort: port });
  show(<PlayerControls />);
  await button("Play from Start").click();
  expect(calls.slice(1)).toEqual(["stop", "play"]);
});

const moment = { ...at(1), offset: 960 };
test.each<[string, Selection, CursorPosition]>([
  ["the first selected beat", { anchor: at(0, 1), focus: at(0, 3) }, at(0, 1)],
  ["the cursor's moment in a rest", collapseTo(moment), moment],
])("play from cursor starts at %s", async (_, selection, start) => {
  scoreStore.replaceDocument(song("q q q q | rw"));
  scoreStore.setSelection(selection);
  const seekToAddress = vi.fn(() => true);
  windowStore.setState({
    sequencePort: Object.create(fakePort().port, { seekToAddress: { value: seekToAddress } }),
  });
  show(<PlayerControls />);
  await button("Play from Cursor (Enter)").click();
  expect(seekToAddress).toHaveBeenCalledExactlyOnceWith(start);
});

test("a bar that the song never gets to isn't played, and the window says so until something else is", async () => {
  const { port, calls } = fakePort();
  windowStore.setState({ sequencePort: port });
  show(<PlayerControls />);
  await button("Play from Cursor (Enter)").click();
  expect(windowStore.getState().error).toBe("The song never gets to this bar.");
  expect(calls.at(-1)).toMatch(/^seekToAddress/);
  await button("Play / Pause (Space)").click();
  expect(windowStore.getState().error).toBeNull();
  expect(calls.at(-1)).toBe("playPause");
});
