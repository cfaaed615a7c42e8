import type { Accidental, Clef } from "@quavrelle/model";
import { expect, test } from "vitest";
import { keySignatureNaturalSteps, keySignatureSteps, noteSteps, resolveSpelling } from "./spelling.ts";

/** "F#5" with the octave of the letter. */
function spelled(key: number, midi: number, forced?: Accidental): string {
  const { degree, accidentalOffset, octave } = resolveSpelling(key, midi, forced);
  return `${"CDEFGAB"[degree]}${["bb", "b", "", "#", "##"][accidentalOffset + 2]}${octave}`;
}

test.each<[string, number, number, Accidental | undefined, string]>([
  ["C major spells black keys sharp", 0, 61, undefined, "C#4"],
  ["F major has its B flat", -1, 70, undefined, "Bb4"],
  ["and keeps B natural", -1, 71, undefined, "B4"],
  ["flat keys spell other black keys flat", -1, 66, undefined, "Gb4"],
  ["C sharp major has an E sharp", 7, 65, undefined, "E#4"],
  ["whose B sharp belongs to the octave below", 7, 60, undefined, "B#3"],
  ["C flat major's C flat belongs to the octave above", -7, 59, undefined, "Cb4"],
  ["a file's own choice holds", 0, 61, "flat", "Db4"],
  ["unless the pitch has no such spelling", 0, 60, "doubleSharp", "C4"],
  ["keys beyond seven count as seven", 1000, 60, undefined, "B#3"],
])("%s", (_, key, midi, forced, expected) => expect(spelled(key, midi, forced)).toBe(expected));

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
