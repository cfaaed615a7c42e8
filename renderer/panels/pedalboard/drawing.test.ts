/*
 * Checks the cable geometry and the formatting of parameter values by calling both functions
 * directly.
 */
import { expect, test } from "vitest";
import { cableSegments } from "./cables.tsx";
import { formatParamValue } from "./pedal-card.tsx";

test("cables run from left to right between the pedals that are in sight", () => {
  const box = (left: number, width = 80) => ({ left, top: 0, width, height: 120 });
  // The box at 140 has no width, so one cable remains: dx is 40, the sag 6 + 0.35 * 40 = 20.
  expect(cableSegments([box(160), box(140, 0), box(40)])).toEqual([
    { path: "M 120 40.8 C 132 60.8, 148 60.8, 160 40.8", from: { x: 120, y: 40.8 }, to: { x: 160, y: 40.8 } },
  ]);
});

test.each([
  [320, "ms", "320ms"],
  [-24, "dB", "-24.0dB"],
  [4, ":1", "4.00:1"],
  [0.3, undefined, "0.30"],
] as const)("%d%s reads %s", (value, unit, text) => {
  expect(formatParamValue(unit ? { unit } : {}, value)).toBe(text);
});
