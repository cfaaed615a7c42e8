/*
 * Checks how the staves of an instrument share mute, solo and program, and how stored volume,
 * balance and tone become engine values, limits included.
 */
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  gainFromVolume,
  panFromBalance,
  toneCutoffHzFromKnob,
  trackMixerAssignments,
  trackProgramAssignments,
} from "./mixer.ts";

/**
 * Tracks 1 and 2 are the staves of one piano, so their expected values below come in pairs.
 */
const band = song("q\npiano: q\nstaff: q\ndrums: q");

test.each([
  ["nothing", [], [], [false, false, false, false]],
  ["muting one staff", [2], [], [false, true, true, false]],
  ["soloing one staff", [], [1], [true, false, false, true]],
  ["muting what is soloed", [1], [1], [true, true, true, true]],
])("%s counts for the whole instrument", (_, muted, solo, silent) =>
  expect(trackMixerAssignments(band, muted, solo).map(({ state }) => state.muted)).toEqual(silent),
);

test("only keyboards and the like play a program, and strings while they are bowed", () => {
  const programs = (played?: ReadonlyMap<number, number>) =>
    trackProgramAssignments(band, played).map(({ program }) => program);
  expect(programs()).toEqual([null, 0, 0, null]);
  // Program 40 on track 0 is bowed, so null gives way to a number; tracks missing from the map
  // keep their result.
  expect(programs(new Map([[0, 40]]))).toEqual([40, 0, 0, null]);
});

test("volume, balance and tone as the engine takes them", () => {
  expect([undefined, 16, -3].map((volume) => gainFromVolume(volume))).toEqual([1, 16 / 15, 0]);
  expect([undefined, 0, 16, 40].map((balance) => panFromBalance(balance))).toEqual([0, -1, 1, 1]);
  expect([-5, 100, Number.NaN].map(toneCutoffHzFromKnob)).toEqual([600, null, null]);
  // Halfway up the knob is the geometric mean of the two ends: the square root of 600 * 20000, not
  // 10300.
  expect(toneCutoffHzFromKnob(50)).toBeCloseTo(3464.1, 1);
});
