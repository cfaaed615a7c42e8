/*
 * Sets each fret of a cell as text on its string's line and, in the same pass, measures the
 * stretch of line to leave open behind it. No line is drawn or cut here: the gaps go back to the
 * caller, one per fret in the order of the cell, and both lists are empty without frets.
 */
import type { Primitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stringLine } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";
import { fretOffset, fretRunWidth, fretSuffixOffset } from "./frets.ts";

/** A hole in a tablature line, behind a fret. */
export interface LineGap {
  /**
   * Counts line gaps down from the top of the staff, so 2 lies two gaps below it.
   */
  readonly line: number;
  readonly left: number;
  readonly right: number;
}

/** The frets of a cell whose body begins at x, with the holes that they need in the lines. */
export function emitFrets(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): { readonly primitives: readonly Primitive[]; readonly gaps: readonly LineGap[] } {
  const scale = px * (cell.isGrace ? metrics.graceScale : 1);
  // Taken from px, not scale, so the hole keeps its full margin around the smaller frets of grace
  // notes.
  const padding = metrics.tabNumberGap * px;
  const size = metrics.tabTextSize * scale;
  const primitives: Primitive[] = [];
  const gaps: LineGap[] = [];
  for (const fret of cell.frets) {
    const line = stringLine(fret.string, staff.lineCount);
    const y = staff.top + line * staff.lineGap;
    const left = x + fretOffset(fret, cell.fretAxisWidth, metrics) * scale;
    primitives.push(text(fret.text, left, y, size));
    if (fret.suffix !== undefined) {
      const suffixX = left + fretSuffixOffset(fret, metrics) * scale;
      // A suffix shrinks by graceScale even on full-size notes, and twice on grace notes: at 0.5,
      // to a quarter of tabTextSize.
      primitives.push(text(fret.suffix, suffixX, y, size * metrics.graceScale));
    }
    gaps.push({ line, left: left - padding, right: left + fretRunWidth(fret, metrics) * scale + padding });
  }
  return { primitives, gaps };
}
