import { dotsWidthOf } from "../bar/dots.ts";
import { headWidthOf, widestHead } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { WhammyHead } from "../types/bends.ts";
import type { ColumnCell } from "../types/columns.ts";
import {
  bendHeadsWidth,
  halfSmallHead,
  SMALL_HEAD_GAP,
  smallAccidentalWidth,
  smallHeadEndRoom,
} from "./head-places.ts";

/*
 * The small heads at the pitches that a bend or whammy reaches stand between their note and the next beat, which
 * therefore keeps its distance. Staff spaces.
 */

function whammySpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads } = cell;
  const halfSmall = halfSmallHead(metrics);
  const accidentalsAt = (place: WhammyHead["at"]) =>
    smallAccidentalWidth(
      whammyHeads.filter(({ at }) => at === place),
      metrics,
    );

  const halfHead = widestHead(heads) / 2;
  const clearOfNote = halfHead + dotsWidthOf(cell, metrics) + SMALL_HEAD_GAP;
  // Between the middles of the note and of the last small head. A middle head stands half-way between them.
  let distance = clearOfNote + accidentalsAt("end") + halfSmall;
  if (whammyHeads.some((head) => head.at === "middle")) {
    distance = Math.max(
      distance,
      2 * (clearOfNote + accidentalsAt("middle") + halfSmall),
      2 * (halfSmall + SMALL_HEAD_GAP + accidentalsAt("end") + halfSmall),
    );
  }
  const start = cell.prefixWidth + cell.accidentalWidth + halfHead;
  return start + distance + smallHeadEndRoom(metrics);
}

function bendSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const width = bendHeadsWidth(cell, metrics);
  const scale = cell.isGrace ? metrics.graceScale : 1;
  return width > 0 ? (cell.prefixWidth + cell.accidentalWidth + headWidthOf(cell.heads)) * scale + width : 0;
}

/** The room that a cell needs for its notes and the small heads after them; 0 without such heads. */
export function smallHeadsSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads, bendHeads } = cell;
  if (heads.length === 0 || whammyHeads.length + bendHeads.length === 0) return 0;
  return Math.max(whammyHeads.length > 0 ? whammySpan(cell, metrics) : 0, bendSpan(cell, metrics));
}
