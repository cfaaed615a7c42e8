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
