/*
 * Checks the conversion between values and positions with fixed points and with a round trip over
 * generated positions.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import * as scale from "./knobs.tsx";

test("half a turn on a logarithmic knob is the geometric middle", () => {
  expect(scale.valueOf(0.5, 20, 20000, "log")).toBeCloseTo(20 * 1000 ** 0.5);
});

// A logarithm needs a minimum above zero, so from -12 to 12 the log curve falls back to the linear
// one: 12 / 24 = 0.5.
test("a range without width, or below zero, has a position all the same", () => {
  expect(scale.positionOf(3, 3, 3, "linear")).toBe(0);
  expect(scale.positionOf(0, -12, 12, "log")).toBe(0.5);
});

test("a position survives the way to its value and back", () => {
  const anyCurve = fc.constantFrom("linear" as const, "log" as const);
  fc.assert(
    fc.property(fc.double({ min: 0, max: 1, noNaN: true }), anyCurve, (position, curve) => {
      expect(scale.positionOf(scale.valueOf(position, 20, 20000, curve), 20, 20000, curve)).toBeCloseTo(
        position,
        6,
      );
    }),
  );
});
