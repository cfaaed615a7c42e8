import { type Clef, type NoteModel, resolveSpelling } from "@quavrelle/model";
import { expect, test } from "vitest";
import type { StaffPitch } from "../types/context.ts";
import {
  displayValue,
  initialBendValue,
  keySignatureNaturalSteps,
  keySignatureSteps,
  noteSteps,
} from "./accidentals.ts";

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

const guitar: StaffPitch = {
  tuning: [40, 45, 50, 55, 59, 64],
  capo: 0,
  transposition: 0,
  displayTransposition: 0,
};
const openE: NoteModel = { string: 1, fret: 0 };

test("notation is written against transpositions and ottavas", () => {
  const middleC: NoteModel = { octave: 5, tone: 0 };
  const written = (pitch: Partial<StaffPitch>, ...ottavas: ["8va"?, "8vb"?]) =>
    displayValue(middleC, { ...guitar, ...pitch }, ottavas[0], ottavas[1]);
  expect(written({ transposition: 12 }, undefined, "8vb")).toBe(60);
  expect(written({ displayTransposition: -12 })).toBe(72);
  expect(written({}, "8va")).toBe(48);
});

test("a file with odd tunings and capos still gives whole pitches, or none", () => {
  const odd = "E" as unknown as number;
  expect(displayValue(openE, { ...guitar, capo: 1.5 }, undefined, undefined)).toBe(66);
  expect(displayValue(openE, { ...guitar, tuning: [odd] }, undefined, undefined)).toBe(null);
});

test("a note starts at its own bend, else at what it is tied to, else at the whammy", () => {
  const bent: NoteModel = { ...openE, bend: { type: "prebend", points: [{ offset: 0, quarterTones: 3 }] } };
  const dive = { whammy: { type: "predive", points: [{ offset: 0, value: -5 }] } } as const;
  expect(initialBendValue(bent, dive, { note: 8, whammy: -8 })).toBe(1);
  expect(initialBendValue(openE, dive, { note: 8, whammy: -8 })).toBe(4);
  expect(initialBendValue(openE, dive)).toBe(-3);
  expect(initialBendValue(openE, {}, { note: undefined, whammy: -8 })).toBe(-4);
});
