import type { StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { glyph } from "../draw.ts";
import { hasDisplacedHead, headOffset, headStartX, stepsY, widestHead } from "../heads.ts";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";

/**
 * A beat on a staff with noteheads: accidentals, fingerings, parentheses, heads, articulations.
 * `x` is where its body begins; `scale` is in px per staff space, smaller for grace notes.
 */
export function emitStaffCell(
  cell: ColumnCell,
  x: number,
  stemDirection: StemDirection,
  staff: AlignedStaff,
  _metrics: EngraveMetrics,
  scale: number,
): readonly Primitive[] {
  const { heads } = cell;
  const start = headStartX(cell, x, scale);
  const widest = widestHead(heads);
  const anyDisplaced = hasDisplacedHead(heads);
  return heads.map((head) => {
    const offset = headOffset(head, stemDirection, widest, anyDisplaced);
    return glyph(head.glyph, start + offset * scale, stepsY(staff, head.steps), scale);
  });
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
