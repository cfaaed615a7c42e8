import type { EngraveMetrics } from "../metrics.ts";
import { cellOnTimeX } from "../on-time.ts";
import type { ColumnCell, TickColumn } from "../types/columns.ts";
import type { Placement } from "../types/effects.ts";
import type { StaffKind } from "../types/staff.ts";

/** Between chord names, or syllables, of neighbouring beats. Staff spaces. */
const GAP = 0.8;

/** A longer text does not push the notes apart. Its neighbours make way for it. */
const WIDEST = 12;

/** A text centred over the beat that starts at a column. */
interface CentredText {
  readonly column: number;
  readonly halfWidth: number;
}

const isBeatOf = (cell: ColumnCell, { voiceIndex, beatIndex }: Placement): boolean =>
  !cell.isGrace && cell.voiceIndex === voiceIndex && cell.beatIndex === beatIndex;

/** The centred texts by their band, each from left to right. */
function centredTexts(
  columns: readonly TickColumn[],
  placements: readonly Placement[],
): readonly (readonly CentredText[])[] {
  const bands = new Map<number, CentredText[]>();
  for (const [column, { cells }] of columns.entries()) {
    for (const text of placements) {
      if (text.align !== "center" || !cells.some((cell) => isBeatOf(cell, text))) continue;
      const texts = bands.get(text.band) ?? [];
      texts.push({ column, halfWidth: Math.min(text.width, WIDEST) / 2 });
      bands.set(text.band, texts);
    }
  }
  return [...bands.values()];
}

/**
 * The least distance from each column's moment to the next one's, so that the texts over them stay apart. Columns
 * between two texts share it by their time.
 */
function textRooms(columns: readonly TickColumn[], placements: readonly Placement[]): readonly number[] {
  const rooms = columns.map(() => 0);
  for (const texts of centredTexts(columns, placements)) {
    for (const [index, { column: from, halfWidth }] of texts.entries()) {
      const next = texts[index + 1];
      const between = columns.slice(from, next?.column);
      const ticks = between.reduce((sum, column) => sum + column.ticks, 0);
      const room = halfWidth + (next ? GAP + next.halfWidth : 0);
      for (const [offset, column] of between.entries()) {
        rooms[from + offset] = Math.max(rooms[from + offset]!, (room * column.ticks) / ticks);
      }
    }
  }
  return rooms;
}

/** How far into a column its moment lies. */
function beforeMoment(column: TickColumn, kind: StaffKind, metrics: EngraveMetrics): number {
  const cell = column.cells[0]!;
  return cellOnTimeX(cell, { x: 0, width: 0, column }, kind, cell.isGrace ? metrics.graceScale : 1);
}

/** The columns with room for the chord names and syllables that are centred over them. */
export function widenForTexts(
  columns: readonly TickColumn[],
  placements: readonly Placement[],
  kind: StaffKind,
  metrics: EngraveMetrics,
): readonly TickColumn[] {
  if (!placements.some(({ align }) => align === "center")) return columns;
  const rooms = textRooms(columns, placements);
  const before = columns.map((column) => beforeMoment(column, kind, metrics));
  return columns.map((column, index) => {
    const textRoom = rooms[index]!;
    const width = before[index]! + textRoom - (before[index + 1] ?? 0);
    return textRoom > 0 ? { ...column, textRoom, width: Math.max(column.width, width) } : column;
  });
}
