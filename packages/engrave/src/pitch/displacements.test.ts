import type { StemDirection } from "@quavrelle/model";
import { expect, test } from "vitest";
import { applyDisplacements } from "./head-columns.ts";
import { emptyStaffBeat } from "./staff-beats.ts";

test.each<[string, StemDirection, number[], number[]]>([
  ["thirds stay", "up", [4, 6, 8], []],
  ["the upper note of a second moves when the stem points up", "up", [5, 4], [4]],
  ["the lower one when it points down", "down", [4, 5], [5]],
  ["the middle of three neighbours", "down", [4, 5, 6], [5]],
  ["every second one of four", "up", [4, 5, 6, 7], [6, 4]],
  ["one of two on the same line", "up", [4, 4], [4]],
])("of heads a second apart, %s", (_, direction, steps, moved) => {
  const heads = steps.map((step) => ({
    steps: step,
    glyph: "noteheadBlack" as const,
    displaced: false,
    string: undefined,
  }));
  const [beat] = applyDisplacements([{ ...emptyStaffBeat(0, 0, false), heads }], () => direction);
  const displaced = beat!.heads.filter((head) => head.displaced).map((head) => head.steps);
  expect(displaced.toSorted()).toEqual(moved.toSorted());
  expect(beat!.direction).toBe(direction);
});
