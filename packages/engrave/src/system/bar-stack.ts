import { isSameList } from "@quavrelle/model";
import { stackedBarMinWidth } from "../bar/min-width.ts";
import type { LayoutInput } from "../types/aligned.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { LEAST_MARGIN } from "./place-columns.ts";
import { type TimeGrid, timeGridOf } from "./time-grid.ts";

/** One bar on all staves, with what they need together. Lengths in staff spaces. */
export interface BarStack {
  readonly staves: readonly MeasuredBar[];
  /** Where the notes of several staves meet; a lone staff spreads its own. */
  readonly grid: TimeGrid | undefined;
  /** What stands before the first note and after the last. */
  readonly leftPad: number;
  readonly rightPad: number;
  /** The least width at which neither notes nor pads touch. */
  readonly width: number;
  /** What it needs on top when it opens a system, and when it closes one. */
  readonly leadWidth: number;
  readonly courtesyWidth: number;
  /** Its share of a system's spare width. */
  readonly weight: number;
  readonly displayScale: number | undefined;
}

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

/** By the bar's first staff. */
const knownStacks = new WeakMap<MeasuredBar, BarStack>();

/** A bar on all staves: the same record for as long as none of its measurements changes. */
export function stackOf(input: StackInput, bar: number): BarStack {
  const staves = input.measurements.map((staff) => staff[bar]!);
  const known = staves[0] && knownStacks.get(staves[0]);
  if (known && isSameList(known.staves, staves)) return known;
  const stack = buildStack(staves, input);
  if (staves[0]) knownStacks.set(staves[0], stack);
  return stack;
}
