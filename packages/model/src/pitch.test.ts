/*
 * Checks the pitch helpers against worked values: note and key names, open strings under a capo,
 * harmonics by position, and the sounding number of each kind of note.
 */
import { expect, test } from "vitest";
import {
  harmonicPitch,
  keyTonicName,
  midiNoteName,
  realValue,
  stringTuningOf,
  tuningNoteNames,
} from "./pitch.ts";
import type { NoteModel } from "./records/note.ts";

test("notes have one name everywhere, and middle C is C4", () => {
  expect([0, 60, 61, 69, 127].map(midiNoteName)).toEqual(["C-1", "C4", "C#4", "A4", "G9"]);
  expect(tuningNoteNames([40, 45], "highToLow")).toEqual(["A2", "E2"]);
});

test("keys are named after their tonic", () => {
  // Runs from −7 to 7, flats to sharps.
  const keys = Array.from({ length: 15 }, (_, index) => index - 7);
  expect(keys.map((key) => keyTonicName(key, "major")).join(" ")).toBe(
    "Cb Gb Db Ab Eb Bb F C G D A E B F# C#",
  );
  expect(keys.map((key) => keyTonicName(key, "minor")).join(" ")).toBe(
    "Ab Eb Bb F C G D A E B F# C# G# D# A#",
  );
});

const guitar = { tuning: [40, 45, 50, 55, 59, 64] };
const natural = (fret: number, artificialKey?: number): NoteModel => ({
  string: 1,
  fret,
  harmonic: artificialKey === undefined ? { type: "natural" } : { type: "natural", artificialKey },
});

test("a capo raises the open strings, but no string that the tuning lacks", () => {
  // String 1 is the last tuning entry: 64 + 2 = 66, and string 6 is 40 + 2 = 42. String 7 would be
  // index −1.
  expect([1, 6, 7].map((string) => stringTuningOf({ ...guitar, capo: 2 }, string))).toEqual([
    66,
    42,
    undefined,
  ]);
});

test("natural harmonics sound by where the string is touched", () => {
  // 2.4 and 2.7 are matched before the cut below 3, 14 before its range, and 25 lies past the last
  // range.
  const positions = [undefined, 2.4, 2.7, 3.2, 4, 5, 7, 9, 11, 12, 13, 14, 15, 17, 19, 24, 25];
  const sounding = [0, 36, 34, 31, 28, 24, 19, 28, 0, 12, 0, 34, 34, 36, 19, 24, 0];
  expect(positions.map(harmonicPitch)).toEqual(sounding);
});

// On the open 64, touching at 7 adds 19, hence 83; the artificial harmonic stays at 64 + 2.
test.each<[string, NoteModel, number | null]>([
  ["a fret", { string: 1, fret: 3 }, 67],
  ["a harmonic of the editor, at its fret", natural(12), 76],
  ["an imported harmonic, at the position it names", natural(0, 7), 83],
  ["an artificial harmonic, at its fret", { string: 1, fret: 2, harmonic: { type: "artificial" } }, 66],
  ["a pitch", { octave: 5, tone: 0 }, 60],
  ["a drum", { articulation: 0 }, null],
])("the sound of %s", (_, note, expected) => expect(realValue(note, guitar)).toBe(expected));
