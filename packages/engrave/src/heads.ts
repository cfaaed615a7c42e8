import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { drawsNoteheads } from "./staff-kinds.ts";
import type { PlacedColumn } from "./types/aligned.ts";
import type { ColumnCell } from "./types/columns.ts";
import type { StaffKind } from "./types/staff.ts";
import type { NoteHead, StaffBeat } from "./types/staff-beat.ts";

/** Where the noteheads of a beat stand: pixels, from the x where the beat's body begins. */

type HeadsOf = Pick<StaffBeat, "heads" | "prefixWidth" | "accidentalWidth">;

/** The largest advance among the heads, in staff spaces; 0 without heads. */
export function widestHead(heads: readonly NoteHead[]): number {
  let widest = 0;
  for (const head of heads) widest = Math.max(widest, glyphAdvance(head.glyph));
  return widest;
}

export const hasDisplacedHead = (heads: readonly NoteHead[]): boolean => heads.some((head) => head.displaced);

/** Width of the column of heads in staff spaces: doubled by a head on the other side of the stem. */
export function headWidthOf(heads: readonly NoteHead[]): number {
  return widestHead(heads) * (hasDisplacedHead(heads) ? 2 : 1);
}

/** Where a column's bodies begin: after what leads to them. */
export function bodyX({ x, restX, column }: PlacedColumn, pxPerSpace: number): number {
  return restX ?? x + column.leading * pxPerSpace;
}

/** Where the heads begin: after prefix and accidentals. */
export function headStartX(beat: HeadsOf, x: number, pxPerSpace: number): number {
  return x + (beat.prefixWidth + beat.accidentalWidth) * pxPerSpace;
}

/** A head's shift from the head start, in staff spaces. All heads touch the stem, also those of other widths. */
export function headOffset(
  head: NoteHead,
  stemDirection: StemDirection,
  widest: number,
  anyDisplaced: boolean,
): number {
  const isLeftOfStem = (stemDirection === "up") !== head.displaced;
  if (isLeftOfStem) return widest - glyphAdvance(head.glyph);
  return stemDirection === "up" || anyDisplaced ? widest : 0;
}

export function headCenterX(
  beat: HeadsOf,
  head: NoteHead,
  x: number,
  stemDirection: StemDirection,
  pxPerSpace: number,
): number {
  const offset = headOffset(head, stemDirection, widestHead(beat.heads), hasDisplacedHead(beat.heads));
  return headStartX(beat, x, pxPerSpace) + (offset + glyphAdvance(head.glyph) / 2) * pxPerSpace;
}

/** The stem stands right of the heads when it points up, left of them when it points down. */
export function stemX(beat: HeadsOf, x: number, stemDirection: StemDirection, pxPerSpace: number): number {
  const beside = stemDirection === "up" || hasDisplacedHead(beat.heads) ? widestHead(beat.heads) : 0;
  return headStartX(beat, x, pxPerSpace) + beside * pxPerSpace;
}

/** The stem of any cell: on tablature it stands under the middle of the frets. */
export function cellStemX(cell: ColumnCell, x: number, kind: StaffKind, pxPerSpace: number): number {
  return drawsNoteheads(kind)
    ? stemX(cell, x, cell.stemDirection, pxPerSpace)
    : x + (cell.fretAxisWidth * pxPerSpace) / 2;
}
