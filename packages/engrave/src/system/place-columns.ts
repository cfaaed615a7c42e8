import type { EngraveMetrics } from "../metrics.ts";
import type { PlacedColumn } from "../types/aligned.ts";
import type { TickColumn } from "../types/columns.ts";

/** A bar without room for its notes keeps at least this much before the first one, in staff spaces. */
export const LEAST_MARGIN = 1;

/** Where the notes of a bar begin in its content: the margin before them gives way when they need its room. */
export function contentStart(needed: number, room: number, metrics: EngraveMetrics): number {
  const { marginBeforeFirstNote, marginAfterLastNote } = metrics;
  const missing = marginBeforeFirstNote + needed + marginAfterLastNote - room;
  const least = Math.min(LEAST_MARGIN, marginBeforeFirstNote);
  return missing > 0 ? Math.max(least, marginBeforeFirstNote - missing) : marginBeforeFirstNote;
}

/** Spreads the columns of a lone staff over the content of a bar, in px. Long notes get more of the spare room. */
export function placeColumns(
  columns: readonly TickColumn[],
  x: number,
  width: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly PlacedColumn[] {
  let natural = 0;
  let weights = 0;
  for (const column of columns) {
    natural += column.width;
    weights += column.ticks ** metrics.rhythmPower;
  }
  const room = width / pxPerSpace;
  let cursor = contentStart(natural, room, metrics);
  const left = Math.max(0, room - cursor - metrics.marginAfterLastNote);
  const extra = Math.max(0, left - natural);
  const scale = natural > left ? left / natural : 1;
  return columns.map((column) => {
    const share = weights > 0 ? column.ticks ** metrics.rhythmPower / weights : 1 / columns.length;
    const spaces = column.width * scale + extra * share;
    const placed = { x: x + cursor * pxPerSpace, width: spaces * pxPerSpace, column };
    cursor += spaces;
    return placed;
  });
}
