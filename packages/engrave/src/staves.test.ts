/*
 * Checks which parts of a staff line remain around holes, first with hand-made gaps on a single
 * tablature line, then with a whole drawn song whose last augmentation dot must not be crossed.
 */
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { emitStaffLines } from "./staves.ts";
import { drawn, drawnGlyphs } from "./testing.ts";

test.each([
  [
    "close frets: no crumb that reads as a dot",
    [5, 7.5],
    [
      [0, 4],
      [8.5, 30],
    ],
  ],
  [
    "frets with some room: a dash",
    [5, 8],
    [
      [0, 4],
      [6, 7],
      [9, 30],
    ],
  ],
  [
    "a run in which some stand closer: none at all",
    [5, 8, 10.5, 13.5],
    [
      [0, 4],
      [14.5, 30],
    ],
  ],
  [
    "another run of the bar keeps its dashes",
    [5, 7.5, 15, 18],
    [
      [0, 4],
      [8.5, 14],
      [16, 17],
      [19, 30],
    ],
  ],
])("what is left of a string between %s", (_, frets, pieces) => {
  const staff = { kind: "tab", top: 0, lineGap: 1.5, lineCount: 1 } as Parameters<typeof emitStaffLines>[0];
  // Each hole is 2 wide. Frets at 5 and 7.5 leave 6 to 6.5, which at 0.5 is below the crumb limit
  // of 0.6; frets at 5 and 8 leave 6 to 7, which stays.
  const gaps = frets.map((middle) => ({ line: 0, left: middle - 1, right: middle + 1 }));
  const lines = emitStaffLines(staff, 30, gaps, 1);
  expect(lines.map((line) => line.kind === "line" && [line.x, line.x2])).toEqual(pieces);
});

test("a dot on a string stands in a hole of its line", () => {
  const model = song("h.@3:5");
  const { x, y } = drawnGlyphs(model, "augmentationDot").at(-1)!;
  const crossing = drawn(model).filter(
    (item) => item.kind === "line" && item.y === y && item.y2 === y && item.x < x && item.x2 > x,
  );
  expect(crossing).toEqual([]);
});
