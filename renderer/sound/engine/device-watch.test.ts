import { expect, test } from "vitest";
import { DeviceWatch } from "./device-watch.ts";

/** A device, and what its watch thinks after each second in which so much of the sound was missing. */
async function watchDevice() {
  const playbackStats = { underrunDuration: 0, totalDuration: 0 };
  const context = {
    currentTime: 0,
    playbackStats,
    addEventListener: () => {},
    resume: async () => {},
    suspend: async () => {},
  };
  const watch = new DeviceWatch(context as unknown as AudioContext, () => {});
  await watch.wake();
  watch.look(false);
  const after = (seconds: number, missing: number, isQuiet = false) => {
    for (let second = 0; second < seconds; second += 1) {
      context.currentTime += 1 - missing;
      playbackStats.totalDuration += 1;
      playbackStats.underrunDuration += missing;
      watch.look(isQuiet);
    }
    return watch.isOverloaded;
  };
  return { after, watch };
}

test("a sound that loses a second in ten is too much for the computer; a single gap isn't", async () => {
  const { after } = await watchDevice();
  expect(after(1, 0.25)).toBe(false);
  expect(after(20, 0)).toBe(false);
  expect(after(5, 0.1)).toBe(true);
  expect(after(5, 0)).toBe(true);
  expect(after(20, 0)).toBe(false);
});

test("another song isn't judged by the gaps of the last one", async () => {
  const { after, watch } = await watchDevice();
  expect(after(5, 0.1)).toBe(true);
  watch.forgetGaps();
  expect(after(2, 0)).toBe(false);
});

test("what was too much is told in the silence after it, until the next sound is better", async () => {
  const { after, watch } = await watchDevice();
  after(5, 0.1);
  expect(after(5, 0, true)).toBe(true);
  expect(watch.isAsleep).toBe(true);
  await watch.wake();
  expect(after(2, 0)).toBe(false);
});
