import type { NoteModel } from "@quavrelle/model";
import { expect, test } from "vitest";
import { initialBendValue, keySignatureNaturalSteps, keySignatureSteps } from "./accidentals.ts";

test("key signatures stand where musicians expect them", () => {
  expect(keySignatureSteps("g2", 7)).toEqual([0, 3, -1, 2, 5, 1, 4]);
  expect(keySignatureSteps("f4", -2)).toEqual([6, 3]);
  expect(keySignatureSteps("c4", 3)).toEqual([6, 2, 5]);
  expect(keySignatureNaturalSteps("g2", 0, 3)).toEqual([0, 3, -1]);
  expect(keySignatureNaturalSteps("g2", -1, 3)).toEqual([]);
});

const openE: NoteModel = { string: 1, fret: 0 };

test("a note starts at its own bend, else at what it is tied to, else at the whammy", () => {
  const bent: NoteModel = { ...openE, bend: { type: "prebend", points: [{ offset: 0, quarterTones: 3 }] } };
  const dive = { whammy: { type: "predive", points: [{ offset: 0, value: -5 }] } } as const;
  expect(initialBendValue(bent, dive, { note: 8, whammy: -8 })).toBe(1);
  expect(initialBendValue(openE, dive, { note: 8, whammy: -8 })).toBe(4);
  expect(initialBendValue(openE, dive)).toBe(-3);
  expect(initialBendValue(openE, {}, { note: undefined, whammy: -8 })).toBe(-4);
});
