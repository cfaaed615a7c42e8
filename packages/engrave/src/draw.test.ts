import { expect, test } from "vitest";
import { textWidth } from "./draw.ts";
import { DEFAULT_ENGRAVE_METRICS } from "./metrics.ts";

test.each([
  ["12", 1.736],
  ["Ab", 1.82],
  ["Éî", 1.35],
  ["Wm", 2.59],
  ["ill", 1.14],
  ["Ж", 0.868],
  ["音", 1.4],
  ["𠀀", 1.4],
  ["\u3040", 0.868],
  ["\u3041", 1.4],
  ["", 0],
])("the width of %j", (text, width) => {
  expect(textWidth(text, 1.4, DEFAULT_ENGRAVE_METRICS.textAdvanceRatios)).toBeCloseTo(width, 2);
});
