import { expect, test } from "vitest";
import type { GraceModel } from "../records/beat.ts";
import type { GraceNoteModel } from "../records/note.ts";
import { deepFreeze } from "../testing/places.ts";
import {
  mapGraceStepNotes,
  withGraceStepNotes,
  withGraceStepPrepended,
  withoutGraceStep,
} from "./grace-steps.ts";

const fret = (value: number): readonly GraceNoteModel[] => [{ string: 1, fret: value }];

/** A group with one note in each step; null makes an empty one. */
const group = (duration: GraceModel["duration"], first: number, ...run: (number | null)[]): GraceModel =>
  deepFreeze({
    type: "onBeat",
    duration,
    notes: fret(first),
    ...(run.length > 0 && { run: run.map((step) => ({ notes: step === null ? [] : fret(step) })) }),
  });

const three = group("thirtySecond", 1, 2, 3);
const without =
  (...frets: number[]) =>
  (notes: readonly GraceNoteModel[]) =>
    notes.some((note) => frets.includes(note.fret ?? -1)) ? [] : notes;

test.each([
  ["taking the first step away", withoutGraceStep(three, 0), group("sixteenth", 2, 3)],
  ["taking a later step away", withoutGraceStep(three, 1), group("sixteenth", 1, 3)],
  ["taking the only step away", withoutGraceStep(group("eighth", 1), 0), undefined],
  [
    "empty steps at the front go too",
    withoutGraceStep(group("thirtySecond", 1, null, 3), 0),
    group("eighth", 3),
  ],
  ["a new first step", withGraceStepPrepended(group("eighth", 1), fret(5)), group("sixteenth", 5, 1)],
  ["emptying steps drops them", mapGraceStepNotes(three, without(1, 3)), group("eighth", 2)],
  ["emptying all drops the group", mapGraceStepNotes(three, without(1, 2, 3)), undefined],
  [
    "a step that was empty before stays",
    mapGraceStepNotes(group("thirtySecond", 1, null, 3), without(3)),
    group("sixteenth", 1, null),
  ],
])("%s", (_, result, expected) => expect(result).toEqual(expected));

test("the same group comes back when nothing changes", () => {
  expect(withoutGraceStep(three, 3)).toBe(three);
  expect(withGraceStepNotes(three, 3, fret(1))).toBe(three);
  expect(withGraceStepNotes(three, 2, three.run![1]!.notes)).toBe(three);
  expect(mapGraceStepNotes(three, without(9))).toBe(three);
});

test("changing notes keeps all else, also an unusual duration", () => {
  const imported = deepFreeze({ ...group("quarter", 1), computedBeamDirection: "up" } as const);
  expect(mapGraceStepNotes(imported, () => fret(7))).toEqual({ ...imported, notes: fret(7) });
});
