import { glyphAdvance } from "@quavrelle/paint";
import { bodyX, hasDisplacedHead, headStartX, widestHead } from "./heads.ts";
import { restGlyph } from "./rhythm/rests.ts";
import { drawsNoteheads } from "./staff-kinds.ts";
import type { PlacedColumn } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type { StaffKind } from "./types/staff.ts";

/**
 * The x at which a beat sounds: the middle of its heads, of its frets or of its rest. A head that had to go to
 * the other side of the stem doesn't count.
 */
export function cellOnTimeX(cell: ColumnCell, placed: PlacedColumn, kind: StaffKind, px: number): number {
  const x = bodyX(placed, px);
  if (cell.isRest) return x + (glyphAdvance(restGlyph(cell.duration)) * px) / 2;
  if (!drawsNoteheads(kind)) return x + (cell.fretAxisWidth * px) / 2;
  const isRightOfOthers = cell.stemDirection === "down" && hasDisplacedHead(cell.heads);
  return headStartX(cell, x, px) + widestHead(cell.heads) * px * (isRightOfOthers ? 1.5 : 0.5);
}

/** The same for a column, which sounds with its first beat that is no grace note. */
export function columnOnTimeX(placed: PlacedColumn, kind: StaffKind, px: number): number {
  const cell = placed.column.cells.find((candidate) => !candidate.isGrace);
  return cell ? cellOnTimeX(cell, placed, kind, px) : bodyX(placed, px);
}
