/*
 * Checks the bridge's tilt in degrees and the drawn path of a spring.
 */
import { expect, test } from "vitest";
import { springPath, tremoloAngle, whammyDeflection } from "./tremolo.tsx";

test("the tremolo tilts further down than up, and no further than its ends", () => {
  // −9 is clamped to −1, times 7; 9 to 1, times 6.
  expect([-9, -3, 0, 3, 9].map((semitones) => tremoloAngle(whammyDeflection(semitones)))).toEqual([
    -7, -7, 0, 6, 6,
  ]);
});

test("a spring is a zigzag", () => {
  expect(springPath(37)).toBe("M 150 37 L 153 39 L 157 35 L 161 39 L 165 35 L 169 39 L 173 35 L 180 37");
});
