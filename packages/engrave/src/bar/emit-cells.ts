import type { StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";

/**
 * A beat on a staff with noteheads: accidentals, fingerings, parentheses, heads, articulations.
 * `x` is where its body begins; `scale` is in px per staff space, smaller for grace notes.
 */
export function emitStaffCell(
  _cell: ColumnCell,
  _x: number,
  _stemDirection: StemDirection,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _scale: number,
): readonly Primitive[] {
  return [];
}

/** The ledger lines of a cell's heads, which are painted beneath all heads of the bar. */
export function emitStaffCellLedgers(
  _cell: ColumnCell,
  _x: number,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _scale: number,
): readonly Primitive[] {
  return [];
}

/** Augmentation dots after a cell's body, a row for each head position. */
export function emitDots(
  _cell: ColumnCell,
  _x: number,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
