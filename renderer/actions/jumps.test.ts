import { song } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import { nextBarFillIssue, prevBarFillIssue } from "./jumps.ts";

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
