import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { type PaperChoice, printedStaffHeight } from "./paper.ts";

const A4: PaperChoice = { paper: "a4", landscape: false, scale: 1, tracks: "all", includeHeader: true };

test("a staff is 6.35 mm high on paper, and less where many of them share a low page", () => {
  const band = song(Array(12).fill("guitar: e e e e h | w").join("\n"));
  expect(printedStaffHeight(song("guitar: w"), A4)).toBeCloseTo(6.35);
  expect(printedStaffHeight(band, { ...A4, landscape: true })).toBeLessThan(3);
  expect(printedStaffHeight(band, { ...A4, tracks: [] })).toBeLessThan(6);
});

test("a larger scale prints larger staves, however much paper that takes", () => {
  const duet = song(
    Array(2)
      .fill(`guitar: ${Array(26).fill("e e e e q q").join(" | ")}`)
      .join("\n"),
  );
  const heights = [0.9, 0.95, 1, 1.1].map((scale) => printedStaffHeight(duet, { ...A4, scale })!);
  expect(heights.slice(1)).toEqual([0.95, 1, 1.1].map((scale) => expect.closeTo(6.35 * scale)));
  expect(heights[0]).toBeLessThan(0.9 * 6.35);
});
