import { expect, test } from "vitest";
import type { MeasuredBar } from "../types/measured.ts";
import { stackedBarMinWidth } from "./columns.ts";

test("staves that start and end together need the widest pads on both sides", () => {
  const bar = (leftPad: number, rightPad: number) => ({ leftPad, rightPad, minWidth: 10 }) as MeasuredBar;
  expect(stackedBarMinWidth([bar(4, 1), bar(1, 3)])).toBe(13);
  expect(stackedBarMinWidth([bar(4, 1)])).toBe(10);
});
