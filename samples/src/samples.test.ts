/*
 * Checks the sample scores as a whole, by bar count and by the model's own validation, and then a
 * few promises of the writing helpers that the scores are built with.
 */
import { DEFAULT_PERCUSSION_ARTICULATIONS, validateSong } from "@quavrelle/model";
import { expect, test } from "vitest";
import { findSampleScore, SAMPLE_SCORES } from "./index.ts";
import { scarletEngine } from "./scarlet-engine/song.ts";
import { chordBeat, drumNote, keysBeat, positions } from "./writing/index.ts";

test.each([
  ["scarlet-engine", 57],
  ["rosewood-letters", 48],
  ["lagrima", 16],
])("%s has %i bars, all of them full", (id, barCount) => {
  const { model } = findSampleScore(id)!;
  expect(model.masterBars).toHaveLength(barCount);
  expect(validateSong(model)).toEqual([]);
});

test("a sample that is not there is not found", () => {
  // Neither the beginning of an id nor a title is enough: the lookup wants the whole id.
  expect(["", "scarlet", "Lágrima"].map(findSampleScore)).toEqual([null, null, null]);
  expect(SAMPLE_SCORES.map(({ title, model }) => title === model.title)).toEqual([true, true, true]);
});

test("the drummer plays the default kit, and a drum that it lacks is refused", () => {
  expect(scarletEngine.tracks.at(-1)!.percussionArticulations).toBe(DEFAULT_PERCUSSION_ARTICULATIONS);
  expect(() => drumNote(99)).toThrow("GM drum number 99 is not in the GP7 default table");
});

test("notes of a beat stand in order, however they were written", () => {
  const strings = chordBeat(positions("5/0 1/3 4/2"), "half").notes.map(({ string }) => string);
  expect(strings).toEqual([1, 4, 5]);
  const keys = [67, 60, 100];
  // A key splits by twelves: 67 is 5 × 12 + 7 and gives [5, 7], 100 is 8 × 12 + 4 and gives [8,
  // 4].
  expect(keysBeat(keys, "half").notes.map(({ octave, tone }) => [octave, tone])).toEqual([
    [5, 0],
    [5, 7],
    [8, 4],
  ]);
  // Array sort works in place, so this makes sure that the caller's list was not reordered.
  expect(keys).toEqual([67, 60, 100]);
});
