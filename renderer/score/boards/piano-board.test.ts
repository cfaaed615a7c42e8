import { expect, test } from "vitest";
import { layoutKeys, pianoRange } from "./piano-board.tsx";

test.each([
  ["no notes", [], 36, 84],
  ["two notes grow upwards", [60, 64], 60, 108],
  ["at the top it grows downwards", [120, 127], 84, 127],
  ["every octave", [0, 127], 0, 127],
  ["what is no MIDI number", [-1, 128, 60.5], 36, 84],
])("%s", (_, notes, low, high) => {
  const range = pianoRange(notes);
  expect([range.lowMidi, range.highMidi, range.keys.length]).toEqual([low, high, high - low + 1]);
});

test("black keys stand over the gaps between the white ones", () => {
  const { whites, blacks } = layoutKeys({ keys: pianoRange([60], 12).keys });
  expect(whites.map(({ x }) => x)).toEqual([0, 36, 72, 108, 144, 180, 216, 252]);
  expect(blacks.map(({ x }) => x)).toEqual([25, 61, 133, 169, 205]);
});
