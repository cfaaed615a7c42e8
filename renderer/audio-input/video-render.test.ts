/*
 * Checks that the scripted input does nothing until it is enabled, and that timers then run in
 * order of their due times, each hearing the signal as of its own tick.
 */
import { afterAll, expect, test, vi } from "vitest";
import {
  advanceVideoInput,
  analysisInput,
  enableVideoRender,
  setVideoInputSignal,
  setVideoOutputLevel,
  startAnalysisTimer,
  videoInputLevel,
  videoInputTickerCount,
  videoOutputLevel,
} from "./video-render.ts";

// It stays on: the next test file loads it anew.
afterAll(() => vi.resetModules());

test("once switched on, every tick hears the signal up to its own time, however far the clock is moved", () => {
  setVideoOutputLevel(1);
  // A rate of 0 is ignored here, but the same call throws once the input is on.
  setVideoInputSignal(Float32Array.of(1), 0, 0);
  expect([videoOutputLevel(), videoInputLevel(), analysisInput(null)]).toEqual([null, null, null]);

  // Fixes where the clock starts, so the first ticks fall at 1020 ms for "a" and 1040 ms for "b".
  vi.spyOn(performance, "now").mockReturnValue(1000);
  enableVideoRender();
  expect(() => startAnalysisTimer(() => {}, 0)).toThrow("[video] invalid analysis interval: 0");
  expect(() => setVideoInputSignal(Float32Array.of(1), 0, 5)).toThrow("rate=0 start=5");

  // One sample each 10 ms, from 1020 ms on.
  setVideoInputSignal(Float32Array.of(1, 2, 3), 100, 1020);
  const analyser = analysisInput(null)!.context.createAnalyser();
  const heard: [string, number, number[]][] = [];
  const listen = (name: string) => () => {
    const buffer = new Float32Array(2);
    analyser.getFloatTimeDomainData(buffer);
    heard.push([name, Math.round(analysisInput(null)!.context.currentTime * 1000), [...buffer]]);
  };
  const stop = startAnalysisTimer(listen("a"), 20);
  startAnalysisTimer(listen("b"), 40);
  // At 1040 ms both are due and the older goes first. At 1060 ms four samples' time has passed, so
  // the last two are 3 and the silence after the end.
  advanceVideoInput(1060);
  expect(heard).toEqual([
    ["a", 1020, [0, 0]],
    ["a", 1040, [1, 2]],
    ["b", 1040, [1, 2]],
    ["a", 1060, [3, 0]],
  ]);
  stop();
  expect(videoInputTickerCount()).toBe(1);
});
