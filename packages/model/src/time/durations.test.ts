import { expect, test } from "vitest";
import { createFollowingBar, createRestBar } from "../edit/create.ts";
import { song } from "../testing/notation.ts";
import {
  barCapacityTicks,
  beatDurationTicks,
  beatStarts,
  exactDurationsForTicks,
  restsToFillBar,
  voiceBeatOffsetTicks,
} from "./durations.ts";

const beatsOf = (text: string) => song(text).tracks[0]!.bars[0]!.voices[0]!.beats;

test.each([
  ["w", 3840],
  ["x", 60],
  ["q.", 1440],
  ["q..", 1680],
  ["3(e)", 320],
  ["7(s)", (240 * 4) / 7],
])("%s lasts %d ticks", (text, ticks) => expect(beatDurationTicks(beatsOf(text)[0]!)).toBe(ticks));

test("a septuplet ends where a half note does", () => {
  expect(beatStarts({ beats: beatsOf("7(e e e e e e e) h") }).slice(-2)).toEqual([1920, 3840]);
});

test("a beat starts where those before it end, in whole ticks", () => {
  const beats = beatsOf("7(s s s) q");
  expect([0, 1, 2, 3, 4, 9].map((index) => voiceBeatOffsetTicks(beats, index))).toEqual([
    0, 137, 274, 411, 1371, 1371,
  ]);
});

test.each([
  [1440, [["quarter", 1]]],
  [
    2400,
    [
      ["half", 0],
      ["eighth", 0],
    ],
  ],
  [320, null],
  [0, null],
  [-960, null],
  [Number.POSITIVE_INFINITY, null],
  [Number.NaN, null],
  [1e15, null],
])("%d ticks are written %j", (ticks, written) =>
  expect(exactDurationsForTicks(ticks)?.map(({ duration, dots }) => [duration, dots]) ?? null).toEqual(
    written,
  ),
);

test.each([
  ["a shortage", -1440, ["quarter", "eighth"]],
  ["a tuplet's remainder", -80, ["sixtyFourth"]],
  ["a full bar", 0, []],
  ["an overfull bar", 960, []],
  ["no length at all", Number.NaN, []],
  ["a bar beyond all measure", -1e15, []],
])("rests for %s", (_, delta, rests) => expect(restsToFillBar(delta)).toEqual(rests));

test.each([
  [{ numerator: 3, denominator: 4 }, ["half", "quarter"]],
  [{ numerator: 7, denominator: 8 }, ["half", "quarter", "eighth"]],
  [{ numerator: 4, denominator: 0 }, ["whole"]],
])("a new bar in %j", (signature, rests) =>
  expect(createRestBar(barCapacityTicks(signature)).voices[0]?.beats.map((beat) => beat.duration)).toEqual(
    rests,
  ),
);

test("a new bar keeps the clef of the one before it and nothing else", () => {
  const previous = { ...createRestBar(), clef: "f4", clefOttava: "8vb", simileMark: "simple" } as const;
  expect(createFollowingBar(previous)).toEqual({ ...createRestBar(), clef: "f4", clefOttava: "8vb" });
  expect(Object.keys(createFollowingBar())).toEqual(["voices"]);
});
