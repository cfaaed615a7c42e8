import { glyphAdvance } from "@quavrelle/paint";
import { bodyX, headStartX, widestHead } from "./heads.ts";
import { restGlyph } from "./rhythm/rests.ts";
import { drawsNoteheads } from "./staff-kinds.ts";
import type { PlacedColumn } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type { StaffKind } from "./types/staff.ts";

/** The x at which a beat sounds: the middle of its heads, of its frets or of its rest. */
export function cellOnTimeX(cell: ColumnCell, placed: PlacedColumn, kind: StaffKind, px: number): number {
  const x = bodyX(placed, px);
  if (cell.isRest) return x + (glyphAdvance(restGlyph(cell.duration)) * px) / 2;
  if (!drawsNoteheads(kind)) return x + (cell.fretAxisWidth * px) / 2;
  return headStartX(cell, x, px) + (widestHead(cell.heads) * px) / 2;
}

/** The same for a column, which sounds with its first beat that is no grace note. */
export function columnOnTimeX(placed: PlacedColumn, kind: StaffKind, px: number): number {
  const cell = placed.column.cells.find((candidate) => !candidate.isGrace);
  return cell ? cellOnTimeX(cell, placed, kind, px) : bodyX(placed, px);
}
