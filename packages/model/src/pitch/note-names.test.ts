/*
 * Checks note names across the MIDI range and tonics for seven flats to seven sharps.
 */
import { expect, test } from "vitest";
import { keyTonicName, midiNoteName, tuningNoteNames } from "../pitch.ts";

test("notes have one name everywhere, and middle C is C4", () => {
  expect([0, 60, 61, 69, 127].map(midiNoteName)).toEqual(["C-1", "C4", "C#4", "A4", "G9"]);
  expect(tuningNoteNames([40, 45], "highToLow")).toEqual(["A2", "E2"]);
});

test("keys are named after their tonic", () => {
  const keys = Array.from({ length: 15 }, (_, index) => index - 7);
  expect(keys.map((key) => keyTonicName(key, "major")).join(" ")).toBe(
    "Cb Gb Db Ab Eb Bb F C G D A E B F# C#",
  );
  // Seven sharps in minor: 7 + 4 = 11, one round of seven plus index 4, so "A#".
  expect(keys.map((key) => keyTonicName(key, "minor")).join(" ")).toBe(
    "Ab Eb Bb F C G D A E B F# C# G# D# A#",
  );
});
