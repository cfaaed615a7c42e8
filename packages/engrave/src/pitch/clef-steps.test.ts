import { type Clef, resolveSpelling } from "@quavrelle/model";
import { expect, test } from "vitest";
import { keySignatureNaturalSteps, keySignatureSteps, noteSteps } from "./accidentals.ts";

test.each<[Clef, number, number]>([
  ["g2", 77, 0],
  ["g2", 64, 8],
  ["f4", 57, 0],
  ["c3", 60, 4],
  ["c4", 60, 2],
  ["constructor" as Clef, 77, 0],
])("clef %s puts MIDI %i at step %i", (clef, midi, steps) =>
  expect(noteSteps(clef, resolveSpelling(0, midi))).toBe(steps),
);

test("key signatures stand where musicians expect them", () => {
  expect(keySignatureSteps("g2", 7)).toEqual([0, 3, -1, 2, 5, 1, 4]);
  expect(keySignatureSteps("f4", -2)).toEqual([6, 3]);
  expect(keySignatureNaturalSteps("g2", 0, 3)).toEqual([0, 3, -1]);
  expect(keySignatureNaturalSteps("g2", -1, 3)).toEqual([]);
});
