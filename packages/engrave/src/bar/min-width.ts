import type { EngraveMetrics } from "../metrics.ts";
import type { TickColumn } from "../types/columns.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";

/** A gain below this is a rounding error. */
const TOLERANCE = 1e-9;

/** The share of spare width that columns ask for: longer ones ask for more. */
export function stretchWeight(columns: readonly TickColumn[], metrics: EngraveMetrics): number {
  let weight = 0;
  for (const column of columns) weight += column.ticks ** metrics.rhythmPower;
  return weight;
}

/** The room that a bar needs when all its staves start and end their notes together. */
export function stackedBarMinWidth(measurements: readonly MeasuredBar[]): number {
  let left = 0;
  let right = 0;
  let width = 0;
  for (const bar of measurements) {
    left = Math.max(left, bar.leftPad);
    right = Math.max(right, bar.rightPad);
    width = Math.max(width, bar.minWidth);
  }
  for (const bar of measurements) {
    const padded = bar.minWidth + (left - bar.leftPad) + (right - bar.rightPad);
    if (padded > width + TOLERANCE) width = padded;
  }
  return width;
}
