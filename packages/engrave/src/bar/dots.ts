import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyph } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { restGlyph } from "../rhythm/rests.ts";
import { stepsY, stringLine } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";

/** Staff spaces that augmentation dots take after the notes; 0 without any. */
export const dotsWidthOf = ({ dots }: Pick<ColumnCell, "dots">, metrics: EngraveMetrics): number =>
  dots > 0 ? metrics.augmentationDotGap + dots * metrics.augmentationDotSpacing : 0;

const isOnLine = (steps: number) => steps % 2 === 0;

/**
 * How far the dots stand off the notes beyond their usual gap, in staff spaces: behind a flag that would touch the
 * dot above the line of the highest head.
 */
export function dotsShiftOf({ dots, hasFlagBeside, heads }: ColumnCell, metrics: EngraveMetrics): number {
  if (dots === 0 || !hasFlagBeside || heads.length === 0) return 0;
  const isTouched = isOnLine(Math.min(...heads.map((head) => head.steps)));
  return isTouched ? glyphAdvance("flag8thUp") - metrics.augmentationDotGap / 2 : 0;
}

/** Dots stand in spaces: those of a head on a line in the space above it or, where that is taken, below. */
function dotSteps(steps: readonly number[]): readonly number[] {
  const rows = new Set(steps.filter((step) => !isOnLine(step)));
  for (const step of steps) {
    if (isOnLine(step)) rows.add(rows.has(step - 1) ? step + 1 : step - 1);
  }
  return [...rows].sort((a, b) => a - b);
}

/** The heights of a cell's rows of dots: one for each head, else one amid its frets or beside its rest. */
function dotRows(cell: ColumnCell, staff: AlignedStaff): readonly number[] {
  if (cell.frets.length > 0) {
    const strings = cell.frets.map((fret) => stringLine(fret.string, staff.lineCount));
    return [staff.top + ((Math.min(...strings) + Math.max(...strings)) / 2) * staff.lineGap];
  }
  const steps =
    cell.heads.length > 0
      ? [...new Set(cell.heads.map((head) => head.steps))]
      : [Math.max(0, staff.lineCount - 1) + 2 * cell.restOffset];
  return dotSteps(steps).map((step) => stepsY(staff, step));
}

/**
 * Notes without heads or frets are those that the staff leaves out: among slashes all voices but the first, on
 * tablature what only goes on sounding.
 */
const isLeftOut = ({ isRest, uselessRest, deadSlapped, heads, frets }: ColumnCell) =>
  isRest ? uselessRest : heads.length + frets.length === 0 && !deadSlapped;

/** Augmentation dots after a cell's notes or rest. None for what is not drawn. */
export function emitDots(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (cell.dots === 0 || isLeftOut(cell)) return [];
  const width = cell.isRest
    ? cell.prefixWidth + glyphAdvance(restGlyph(cell.duration))
    : cell.notesWidth + dotsShiftOf(cell, metrics);
  const left = x + (width + metrics.augmentationDotGap) * pxPerSpace;
  return dotRows(cell, staff).flatMap((y) =>
    Array.from({ length: cell.dots }, (_, dot) =>
      glyph("augmentationDot", left + dot * metrics.augmentationDotSpacing * pxPerSpace, y, pxPerSpace),
    ),
  );
}
