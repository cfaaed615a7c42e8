import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { buildTupletGroups, tupletLabel } from "./tuplets.ts";

/** The first bar's tuplets by their beats, complete ones in brackets: "[0 1 2] 3". */
const tuplets = (source: string): string =>
  buildTupletGroups(song(source).tracks[0]!.bars[0]!, undefined)
    .map(({ beats, isFull }) => {
      const members = beats.map((beat) => beat.beatIndex).join(" ");
      return isFull ? `[${members}]` : members;
    })
    .join(" ");

test.each([
  ["three equal notes", "3(e e e) q h", "[0 1 2]"],
  ["a quarter and an eighth", "3(q e) q h", "[0 1]"],
  ["two of three notes", "3(e e) q h", "0 1"],
  ["two triplets in a row", "3(e e e e e e) h", "[0 1 2] [3 4 5]"],
  ["a plain note between", "3(e e) e 3(e) h", "0 1 3"],
  ["another ratio", "3(e e) 5(s s s s s) h", "0 1 [2 3 4 5 6]"],
  ["mixed notes whose rounded lengths would not add up", "7(q e e e e e) h", "[0 1 2 3 4 5]"],
])("tuplets: %s", (_, source, groups) => expect(tuplets(source)).toBe(groups));

test("only a complete tuplet of several beats has a bracket", () => {
  const { bars } = song("3(e e e) 3(e e) h").tracks[0]!;
  expect(buildTupletGroups(bars[0]!, undefined).map((tuplet) => tuplet.hasBracket)).toEqual([true, false]);
});

test.each([
  [3, 2, "3"],
  [6, 4, "6"],
  [3, 4, "3:4"],
  [5, 3, "5:3"],
])("the label of %i:%i", (numerator, denominator, label) =>
  expect(tupletLabel(numerator, denominator)).toBe(label),
);
