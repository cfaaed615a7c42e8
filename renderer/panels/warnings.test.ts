import { createTranslator } from "@quavrelle/i18n";
import { song } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { nextBarFillIssue, prevBarFillIssue } from "../actions/index.ts";
import { describeDelta } from "./warnings.tsx";

const translator = createTranslator("en");

describe("from one bar-length problem to the next", () => {
  const troubled = song("w | h | w | q / h | w");
  test.each([
    [0, 0, [1, 0], [3, 1]],
    [1, 0, [3, 0], [3, 1]],
    [3, 0, [3, 1], [1, 0]],
    [4, 0, [1, 0], [3, 1]],
  ])("from bar index %i, voice %i", (barIndex, voiceIndex, next, previous) => {
    const focus = { trackIndex: 0, barIndex, voiceIndex };
    const places = [nextBarFillIssue(troubled, focus), prevBarFillIssue(troubled, focus)];
    expect(places.map((place) => [place?.barIndex, place?.voiceIndex])).toEqual([next, previous]);
  });

  test("the only problem leads to itself, and a song without any nowhere", () => {
    const focus = { trackIndex: 0, barIndex: 0, voiceIndex: 0 };
    const start = { ...focus, beatIndex: 0 };
    expect([nextBarFillIssue(song("h"), focus), prevBarFillIssue(song("h"), focus)]).toEqual([start, start]);
    expect(nextBarFillIssue(song("w"), focus)).toBeNull();
  });
});

test.each([
  [-1440, "Short by 1440 ticks (1 Dotted Quarter Note)"],
  [960, "Over by 960 ticks (1 Quarter Note)"],
  [1000, "Over by 1000 ticks (1000 ticks)"],
  [1, "Over by 1 tick (1 tick)"],
  [-3840 / 7, "Short by 548.571 ticks (548.571 ticks)"],
])("a difference of %i ticks", (deltaTicks, text) => {
  const status = deltaTicks < 0 ? "short" : "over";
  expect(describeDelta(translator, { status, deltaTicks })).toBe(text);
});
