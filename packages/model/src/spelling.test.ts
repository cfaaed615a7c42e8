import { expect, test } from "vitest";
import type { Accidental } from "./records/note.ts";
import { neighbourInKey, resolveSpelling } from "./spelling.ts";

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

test.each([
  ["E and F lie side by side", 0, 64, 1, undefined, 65],
  ["E flat major has an E flat above its D", -3, 62, 1, undefined, 63],
  ["E major a D sharp below its E", 4, 64, -1, undefined, 63],
  ["B and C are in different octaves", 0, 60, -1, undefined, 59],
  ["C sharp major has a B sharp below its C sharp", 7, 61, -1, undefined, 60],
  ["the neighbour of a G flat isn't that of an F sharp", 0, 66, 1, "flat", 69],
] as const)("neighbours in a key: %s", (_, key, midi, direction, forced, expected) =>
  expect(neighbourInKey(key, midi, direction, forced)).toBe(expected),
);
