/*
 * Checks tuplets in two stages: how the beats of a bar are grouped, and what is drawn for a group.
 * Grouping starts from short song sources and is compared by beat indexes. Drawing starts from one
 * handmade triplet on an even grid, so that every expected coordinate can be worked out by hand.
 */
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import type { TupletGroup } from "../types/measured.ts";
import { buildTupletGroups, emitTuplets, type TupletContext, tupletLabel, withoutTwins } from "./tuplets.ts";

const tupletsOf = (source: string) => buildTupletGroups(song(source).tracks[0]!.bars[0]!, undefined);

/** Tuplets by their beats, complete ones in brackets: "[0 1 2] 3". */
const listed = (tuplets: readonly TupletGroup[]): string =>
  tuplets
    .map(({ beats, isFull }) => {
      const members = beats.map((beat) => beat.beatIndex).join(" ");
      // Without brackets, neighbouring incomplete tuplets run together: "0 1 3" reads the same for
      // one group as for two.
      return isFull ? `[${members}]` : members;
    })
    .join(" ");

// Completeness is about time, not the number of notes: a quarter and five eighths fill 7 eighths
// with six beats.
test.each([
  ["three equal notes", "3(e e e) q h", "[0 1 2]"],
  ["a quarter and an eighth", "3(q e) q h", "[0 1]"],
  ["two of three notes", "3(e e) q h", "0 1"],
  ["two triplets in a row", "3(e e e e e e) h", "[0 1 2] [3 4 5]"],
  ["a plain note between", "3(e e) e 3(e) h", "0 1 3"],
  ["another ratio", "3(e e) 5(s s s s s) h", "0 1 [2 3 4 5 6]"],
  ["mixed notes whose rounded lengths would not add up", "7(q e e e e e) h", "[0 1 2 3 4 5]"],
])("tuplets: %s", (_, source, groups) => expect(listed(tupletsOf(source))).toBe(groups));

test("only a complete tuplet of several beats has a bracket", () => {
  const { bars } = song("3(e e e) 3(e e) h").tracks[0]!;
  expect(buildTupletGroups(bars[0]!, undefined).map((tuplet) => tuplet.hasBracket)).toEqual([true, false]);
});

// Twins share start, end and label. Of "3(e q)" and "3(e e e)" the second stays, as its last beat
// begins later; on a tie the earlier in the list stays. A triplet of quarters ends later than one
// of eighths, so both are kept.
test.each([
  ["the same time", "3(e e e) 3(e e e) h / 3(e e e) q h", "[0 1 2] [3 4 5]"],
  ["the longer bracket", "3(e q) q h / 3(e e e) q h", "[0 1 2]"],
  ["other times", "3(e e e) q h / 3(q q q) h", "[0 1 2] [0 1 2]"],
])("of two voices on tablature, one stands for %s", (_, source, groups) =>
  expect(listed(withoutTwins(tupletsOf(source)))).toBe(groups),
);

test.each([
  [3, 2, "3"],
  [6, 4, "6"],
  [3, 4, "3:4"],
  [5, 3, "5:3"],
])("the label of %i:%i", (numerator, denominator, label) =>
  expect(tupletLabel(numerator, denominator)).toBe(label),
);

const triplet: TupletGroup = {
  voiceIndex: 0,
  numerator: 3,
  denominator: 2,
  beats: [0, 1, 2].map((beatIndex) => ({ beatIndex, tick: beatIndex * 320 })),
  endTick: 960,
  isFull: true,
  direction: "up",
  label: "3",
  hasBracket: true,
  bracketHooks: true,
};

/** One px per staff space; notes are 2 wide, `spacing` apart, and their stems stand in the middle. */
function emit(tuplet: TupletGroup, spacing = 10, changed: Partial<TupletContext> = {}) {
  const context: TupletContext = {
    tuplets: [tuplet],
    placeOf: (_, beatIndex) => {
      const notes = beatIndex * spacing;
      return { notes, notesEnd: notes + 2, stem: notes + 1 };
    },
    centerOnStems: false,
    // Going up, the first stem ends inside the staff, the second 2 above it, and the third has no
    // known reach. Only the second can push a bracket beyond the staff's edge at 0.
    stemReachOf: (_, beatIndex) => [1, -2, undefined][beatIndex],
    staffTop: 0,
    staffBottom: 4,
    metrics: DEFAULT_ENGRAVE_METRICS,
    pxPerSpace: 1,
    ...changed,
  };
  return emitTuplets(context);
}

// The line is at -2 - 0.5 = -2.5. The hooks come back by 0.8 * 0.5 = 0.4 to -2.1, and the number's
// y lies half its size of 1.4 further out, at -3.2.
test("a bracket runs over all notes, above the highest stem, its hooks towards the notes and clear of them", () => {
  const [number, left, right] = emit(triplet);
  expect(number).toMatchObject({ kind: "text", text: "3", x: 11, y: -3.2, anchor: "middle" });
  expect(left).toMatchObject({
    mode: "stroke",
    points: [{ x: 0, y: -2.1 }, { x: 0, y: -2.5 }, { y: -2.5 }],
  });
  expect(right).toMatchObject({ points: [{ y: -2.5 }, { x: 22, y: -2.5 }, { x: 22, y: -2.1 }] });
});

// Without stem reaches the room is a fixed sum: staff bottom, stem length, beam thickness, bracket
// offset and half the number's size.
test("below a tablature it stands clear of stems and beams", () => {
  const [number] = emit({ ...triplet, direction: "down" }, 10, { stemReachOf: undefined });
  expect(number).toMatchObject({ y: 4 + 3.5 + 0.5 + 0.5 + 0.7 });
});

test("only the number stands where hooks are hidden or have no room", () => {
  expect(emit({ ...triplet, bracketHooks: false })).toHaveLength(1);
  // With no spacing the bracket is 2 wide, its centre at 1. Three characters need 3 * 1.4 * 0.62 /
  // 2 + 0.5, about 1.8, on each side, so no line is left. A plain "3" would need only 0.93 and
  // still get its hooks.
  expect(emit({ ...triplet, label: "7:8" }, 0)).toHaveLength(1);
});

test("an incomplete tuplet has its number at every beat", () => {
  const numbers = emit({ ...triplet, hasBracket: false });
  expect(numbers).toMatchObject([
    { text: "3", x: 1, y: -1.2 },
    { text: "3", x: 11, y: -3.2 },
    { text: "3", x: 21, y: -1.2 },
  ]);
});
