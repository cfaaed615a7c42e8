import { glyphAdvance } from "@quavrelle/paint";
import { widestHead } from "../heads.ts";
import type { EngraveMetrics } from "../options.ts";
import type { WhammyHead } from "../types/bends.ts";
import type { ColumnCell } from "../types/columns.ts";

/** Between neighbouring glyphs, in staff spaces. */
const GAP = 0.2;

/** The room that a cell needs for the small heads that follow a whammy; 0 without them. */
export function whammyHelperSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads, dots } = cell;
  if (whammyHeads.length === 0 || heads.length === 0) return 0;
  const halfSmall = (glyphAdvance("noteheadBlack") * metrics.graceScale) / 2;
  const accidentalsAt = (place: WhammyHead["at"]) => {
    let width = 0;
    for (const { at, accidental } of whammyHeads) {
      if (at === place && accidental) {
        width = Math.max(width, (glyphAdvance(accidental) + GAP) * metrics.graceScale);
      }
    }
    return width;
  };

  const halfHead = widestHead(heads) / 2;
  const dotted = dots > 0 ? metrics.augmentationDotGap + dots * metrics.augmentationDotSpacing : 0;
  const clearOfNote = halfHead + dotted + GAP;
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
