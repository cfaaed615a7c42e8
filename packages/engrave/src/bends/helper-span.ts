import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { dotsWidthOf } from "../bar/dots.ts";
import { headWidthOf, widestHead } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { WhammyHead } from "../types/bends.ts";
import type { ColumnCell } from "../types/columns.ts";

/*
 * The small heads at the pitches that a bend or whammy reaches stand between their note and the next beat, which
 * therefore keeps its distance. Staff spaces.
 */

/** Between neighbouring glyphs. */
const GAP = 0.2;

const halfSmallHead = (metrics: EngraveMetrics): number =>
  (glyphAdvance("noteheadBlack") * metrics.graceScale) / 2;

/** What the widest accidental of some small heads takes; 0 without any. */
function accidentalWidth(
  heads: readonly { readonly accidental: GlyphName | null }[],
  metrics: EngraveMetrics,
): number {
  let width = 0;
  for (const { accidental } of heads) {
    if (accidental) width = Math.max(width, (glyphAdvance(accidental) + GAP) * metrics.graceScale);
  }
  return width;
}

function whammySpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads } = cell;
  const halfSmall = halfSmallHead(metrics);
  const accidentalsAt = (place: WhammyHead["at"]) =>
    accidentalWidth(
      whammyHeads.filter(({ at }) => at === place),
      metrics,
    );

  const halfHead = widestHead(heads) / 2;
  const clearOfNote = halfHead + dotsWidthOf(cell, metrics) + GAP;
  // Between the middles of the note and of the last small head. A middle head stands half-way between them.
  let distance = clearOfNote + accidentalsAt("end") + halfSmall;
  if (whammyHeads.some((head) => head.at === "middle")) {
    distance = Math.max(
      distance,
      2 * (clearOfNote + accidentalsAt("middle") + halfSmall),
      2 * (halfSmall + GAP + accidentalsAt("end") + halfSmall),
    );
  }
  const start = cell.prefixWidth + cell.accidentalWidth + halfHead;
  return start + distance + halfSmall + metrics.bendEndPadding;
}

/** Points that follow each other faster than this part of a beat may crowd. */
const SHORTEST_STEP = 0.25;

function bendSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const points = cell.bendHeads.filter((head) => head.at === "point");
  if (points.length === 0) return 0;
  const halfSmall = halfSmallHead(metrics);
  // The length of the whole bend, of which each step between its points is a part.
  let length = 0;
  let before = { offset: 0, clearance: dotsWidthOf(cell, metrics) };
  for (const offset of [...new Set(points.map((head) => head.offset))].sort((a, b) => a - b)) {
    const own = points.filter((head) => head.offset === offset);
    const distance = before.clearance + GAP + accidentalWidth(own, metrics) + halfSmall;
    length = Math.max(length, distance / Math.max(SHORTEST_STEP, (offset - before.offset) / 60));
    before = { offset, clearance: halfSmall };
  }
  const scale = cell.isGrace ? metrics.graceScale : 1;
  const notes = (cell.prefixWidth + cell.accidentalWidth + headWidthOf(cell.heads)) * scale;
  return notes + length + metrics.bendEndPadding + metrics.bendArrowSize / 2;
}

/** The room that a cell needs for its notes and the small heads after them; 0 without such heads. */
export function smallHeadsSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads, bendHeads } = cell;
  if (heads.length === 0 || whammyHeads.length + bendHeads.length === 0) return 0;
  return Math.max(whammyHeads.length > 0 ? whammySpan(cell, metrics) : 0, bendSpan(cell, metrics));
}
