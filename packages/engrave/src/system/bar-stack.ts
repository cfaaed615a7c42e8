import { stackedBarMinWidth } from "../bar/min-width.ts";
import type { LayoutInput } from "../types/aligned.ts";
import type { BarStack } from "../types/bar-stack.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { LEAST_MARGIN } from "./place-columns.ts";
import { timeGridOf } from "./time-grid.ts";

type StackInput = Pick<LayoutInput, "measurements" | "staffKinds" | "metrics">;

function buildStack(staves: readonly MeasuredBar[], { staffKinds, metrics }: StackInput): BarStack {
  const widest = (lengthOf: (bar: MeasuredBar) => number) => Math.max(0, ...staves.map(lengthOf));
  const grid = staves.length > 1 ? timeGridOf(staves, staffKinds, metrics) : undefined;
  const leftPad = widest((bar) => bar.leftPad);
  const rightPad = widest((bar) => bar.rightPad);
  const gridWidth = grid ? leftPad + LEAST_MARGIN + grid.least + metrics.marginAfterLastNote + rightPad : 0;
  const scales = staves.flatMap((bar) => bar.displayScale ?? []);
  return {
    staves,
    grid,
    leftPad,
    rightPad,
    width: Math.max(stackedBarMinWidth(staves), gridWidth),
    leadWidth: widest((bar) => bar.leadWidth),
    courtesyWidth: widest((bar) => bar.courtesyWidth),
    weight: widest((bar) => bar.weight),
    displayScale: scales.length > 0 ? Math.max(...scales) : undefined,
  };
}

/** By a bar's first staff. */
const knownStacks = new WeakMap<MeasuredBar, BarStack>();

/** All bars of a score. A bar keeps its record for as long as none of its measurements changes. */
export function stackBars(input: StackInput, barCount: number): readonly BarStack[] {
  const { measurements } = input;
  return Array.from({ length: barCount }, (_, bar) => {
    const first = measurements[0]?.[bar];
    const known = first && knownStacks.get(first);
    const isKnown =
      known?.staves.length === measurements.length &&
      known.staves.every((staff, index) => staff === measurements[index]![bar]);
    if (isKnown) return known;
    const stack = buildStack(
      measurements.map((staff) => staff[bar]!),
      input,
    );
    if (first) knownStacks.set(first, stack);
    return stack;
  });
}
