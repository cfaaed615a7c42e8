import type { EngraveMetrics } from "../options.ts";
import type { PlacedColumn } from "../types/aligned.ts";
import type { TickColumn } from "../types/columns.ts";

/**
 * Spreads the columns of a bar over its content, in px. Spare room goes to long notes more than to short ones;
 * columns that need more than there is keep their widths and run past the end.
 */
export function placeColumns(
  columns: readonly TickColumn[],
  x: number,
  width: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly PlacedColumn[] {
  let natural = metrics.marginBeforeFirstNote + metrics.marginAfterLastNote;
  let weights = 0;
  for (const column of columns) {
    natural += column.width;
    weights += column.ticks ** metrics.rhythmPower;
  }
  const extra = Math.max(0, width / pxPerSpace - natural);
  let cursor = metrics.marginBeforeFirstNote;
  return columns.map((column) => {
    const share = weights > 0 ? column.ticks ** metrics.rhythmPower / weights : 1 / columns.length;
    const spaces = column.width + extra * share;
    const placed = { x: x + cursor * pxPerSpace, width: spaces * pxPerSpace, column };
    cursor += spaces;
    return placed;
  });
}

/** The columns of a bar on all staves of its system, given and returned staff by staff. */
export function placeBarColumns(
  staves: readonly (readonly TickColumn[])[],
  x: number,
  width: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly (readonly PlacedColumn[])[] {
  return staves.map((columns) => placeColumns(columns, x, width, metrics, pxPerSpace));
}
