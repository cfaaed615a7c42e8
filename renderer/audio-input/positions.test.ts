/*
 * Checks where a played pitch is placed on the neck, and from which earlier note the hand's fret
 * is taken.
 */
import type { TrackModel } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { defaultStiffnessProfile as stiffness } from "./guitars.ts";
import { type ChoiceOfPosition, choosePosition, previousFretOf } from "./positions.ts";

/**
 * Lowest string first, whereas strings are numbered from the highest: string 1 is the 64 at the
 * end.
 */
const guitar: TrackModel = { name: "", midiProgram: 25, tuning: [40, 45, 50, 55, 59, 64], bars: [] };

// In "near the last fret", 2/5 costs 2.5 for one string away, 3/9 costs 4 for four frets, and 1/0
// costs 5 + 5.
test.each<[string, number, Partial<TrackModel>, ChoiceOfPosition, string | null]>([
  ["the open string under the hand", 64, {}, { string: 1 }, "1/0"],
  ["a neighbour rather than a stretch", 59, {}, { string: 1 }, "2/0"],
  ["near the last fret", 64, {}, { string: 3, previousFret: 5 }, "2/5"],
  ["frets count from the capo", 64, { capo: 2 }, { string: 1 }, "2/3"],
  ["a transposing track sounds lower than it is tuned", 62, { transposition: 2 }, { string: 1 }, "1/0"],
  ["too low", 39, {}, { string: 1 }, null],
  ["too high", 89, {}, { string: 1 }, null],
  ["a stiff sound comes from a thicker string", 64, {}, { string: 1, stiffness, measuredB: 0.00027 }, "3/9"],
  ["an odd one tells nothing", 64, {}, { string: 1, stiffness, measuredB: 0.01 }, "1/0"],
])("where a note was played: %s", (_, midi, change, choice, expected) => {
  // Null passes through for pitches off the neck: 39 lies under the lowest string, and 89 would
  // need fret 25.
  const place = choosePosition(midi, { ...guitar, ...change }, choice);
  expect(place && `${place.string}/${place.fret}`).toBe(expected);
});

test("the hand is where the last written note was, on the string nearest to the cursor", () => {
  const model = song("q@1:3,4:7 q@6:1 rh | rw | w");
  // Rests are skipped on the way back, even a whole bar of them.
  expect(previousFretOf(model, { ...at(2), string: 2 })).toBe(1);
  expect(previousFretOf(model, { ...at(0, 1), string: 3 })).toBe(7);
  expect(previousFretOf(model, at(0))).toBeUndefined();
});
