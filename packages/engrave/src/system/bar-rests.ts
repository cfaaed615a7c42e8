import { durationTicks } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import { restGlyph } from "../rhythm/rests.ts";
import type { PlacedColumn, StaffBarLayout } from "../types/aligned.ts";
import type { ColumnCell, TickColumn } from "../types/columns.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";
import { placeColumns } from "./place-columns.ts";

/** A whole rest fills bars of any length. */
const lastsFor = ({ duration, dots }: ColumnCell, ticks: number): boolean =>
  duration === "whole" || durationTicks(duration) * (2 - 0.5 ** dots) >= ticks;

/** Whether nothing but rests begins with the column, each as long as the bar. */
const isBarRest = ({ cells, ticks }: TickColumn): boolean =>
  cells.every((cell) => cell.isRest && !cell.deadSlapped && lastsFor(cell, ticks));

/**
 * The columns of one staff in a bar, in which a rest that lasts for the whole bar stands in its middle. The column
 * itself keeps its place: the rest begins with the bar.
 */
export function centreBarRest(
  columns: readonly PlacedColumn[],
  middleX: number,
  pxPerSpace: number,
): readonly PlacedColumn[] {
  const [only] = columns;
  if (!only || columns.length > 1 || !isBarRest(only.column)) return columns;
  const width = glyphAdvance(restGlyph(only.column.cells[0]!.duration)) * pxPerSpace;
  return [{ ...only, restX: middleX - width / 2 }];
}

/**
 * The bars of a multi-bar rest on one staff. Their rests all stand on the middle of its sign. Their columns share the
 * bar that is shown, one after the other.
 */
export function placeOnSign(
  bars: readonly MeasuredBar[],
  x: number,
  width: number,
  middleX: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Pick<StaffBarLayout, "columns" | "hiddenBars"> {
  const share = width / bars.length;
  const [shown, ...hiddenBars] = bars.map((bar, index) =>
    placeColumns(bar.columns, x + index * share, share, metrics, pxPerSpace).map((placed) => ({
      ...placed,
      restX: middleX - (metrics.minColumnWidth / 2) * pxPerSpace,
    })),
  );
  return { columns: shown!, hiddenBars };
}
