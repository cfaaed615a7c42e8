import { expect, test } from "vitest";
import {
  bendOffsetPx,
  bendStringPath,
  clampProgress,
  hammerEcho,
  interpBendValue,
  poseNote,
  stringVibrationPath,
} from "./neck-motion.ts";

const curve = [
  { offset: 10, value: 0 },
  { offset: 30, value: 4 },
  { offset: 30, value: 2 },
  { offset: 50, value: 6 },
];

test.each([
  ["before the first point", 0, 0],
  ["between two points", 20 / 60, 2],
  ["after a jump", 40 / 60, 4],
  ["after the last point", 1, 6],
  ["no number", Number.NaN, 0],
])("a bend curve %s", (_, progress, value) => {
  expect(interpBendValue(curve, progress)).toBeCloseTo(value);
});

test("without points nothing bends", () => expect(interpBendValue([], 0.5)).toBe(0));

test.each([
  [2, -8.4],
  [6, -18],
  [-6, 18],
])("a bend of %i semitones moves the string by %f px", (semitones, px) => {
  expect(bendOffsetPx(semitones, 10)).toBeCloseTo(px);
});

test("the echo of a hammered note is gone before the middle of the beat", () => {
  expect(hammerEcho(0.2, "pull")).toEqual({ opacity: 0.5, dy: -3 });
  expect(hammerEcho(0.5, "hammer")).toEqual({ opacity: 0, dy: 0 });
});

test("strings are drawn as paths", () => {
  expect(bendStringPath(60, 200.5, 1000, 40, -8.4)).toBe("M 60.00 40.00 L 200.50 31.60 L 1000.00 40.00");
  const swing = stringVibrationPath(0, 240, 50, 0, 1000 / 44).split(" L ");
  expect(swing).toHaveLength(25);
  expect([swing[0], swing[12]]).toEqual(["M 0.00 50.00", "120.00 53.00"]);
  expect(clampProgress(7)).toBe(1);
});

test("a note bends with the whammy bar, and a slide takes it to its fret", () => {
  const moment = { progress: 1, whammySemitones: -1, time: 0 };
  const xOf = (fret: number) => fret * 10;
  const pose = poseNote({ string: 1, fret: 5, slideToFret: 7 }, moment, 10, xOf);
  expect(pose).toEqual({ dx: 20, dy: 4.2, isBent: true });
  const still = poseNote(
    { string: 1, fret: 5, vibrato: "wide" },
    { ...moment, whammySemitones: 0, time: 1000 / 22 },
    10,
    xOf,
  );
  expect(still).toMatchObject({ dx: 0, isBent: false });
  expect(still.dy).toBeCloseTo(2.8);
});
