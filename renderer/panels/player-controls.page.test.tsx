import { afterEach, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../controls/testing/controls-testing.tsx";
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
