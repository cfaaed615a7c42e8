import { expect, test } from "vitest";
import { DEFAULT_ENGRAVE_METRICS as metrics } from "../metrics.ts";
import { bendValueText, whammyGraphExtent, whammyHeight, whammyShape, whammyValueText } from "./shapes.ts";

test.each([
  [0, "", ""],
  [1, "¼", "¼"],
  [2, "½", "½"],
  [2.5, "¾", "¾"],
  [4, "full", "1"],
  [5, "1¼", "1¼"],
  [7, "1¾", "1¾"],
  [12, "3", "3"],
])("%f quarter tones read %j at a bend and %j at a whammy", (value, bend, whammy) => {
  expect([bendValueText(value), whammyValueText(value)]).toEqual([bend, whammy]);
});

test.each([
  [-1, "-¼"],
  [-6, "-1½"],
  [-32, "-8"],
])("%d quarter tones read %j", (value, text) => expect(whammyValueText(value)).toBe(text));

test("a whammy's height grows by the same step with each doubling", () => {
  const heights = [1, 2, 4, 8, 16, 32, -8].map((value) => whammyHeight(value, metrics).toFixed(2));
  expect(heights).toEqual(["1.65", "2.10", "2.55", "3.00", "3.45", "3.90", "-3.00"]);
});

test("a beat that starts with the bar pressed begins with a vertical stroke, labelled at its upper end", () => {
  const points = [
    { offset: 0, value: -8 },
    { offset: 60, value: 0 },
  ];
  expect(whammyShape({ points, enter: 0 })).toEqual({
    strokes: [
      { from: { offset: 0, value: 0 }, to: points[0] },
      { from: points[0], to: points[1] },
    ],
    labels: [{ offset: 0, value: 0, text: "-2" }],
  });
  const { dip, rise } = whammyGraphExtent({ points, enter: 0 }, metrics);
  expect([dip, rise]).toEqual([3, 1.6]);
  expect(whammyShape({ points, enter: -8 }).strokes).toHaveLength(1);
});
