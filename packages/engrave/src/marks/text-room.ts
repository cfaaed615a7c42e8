import { glyphAdvance } from "@quavrelle/paint";
import { textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { cellOnTimeX } from "../places.ts";
import type { StaffKind } from "../types/context.ts";
import { AboveBand, type BandEffect, type BarMark, type BarSpan } from "../types/marks.ts";
import type { ColumnCell, MeasuredBar, TickColumn } from "../types/measured.ts";
import { isShared } from "./bands.ts";
import { spannerLabel } from "./spanners.ts";

/** Whether anything is written over a bar that may need room of its own. */
export const mayNeedRoom = (bar: MeasuredBar, isFirstStaff: boolean): boolean =>
  bar.marks.some((mark) => mark.room && (isFirstStaff || !isShared(mark)));

/**
 * The width in staff spaces that a bar needs for what is written over it; 0 when all of it may run on over the next
 * one. Without a next bar it is the end of the system.
 */
export function textRoom(bar: MeasuredBar, isFirstStaff: boolean, next: MeasuredBar = bar): number {
  let room = 0;
  for (const mark of bar.marks) {
    if (mark.room && (isFirstStaff || !isShared(mark))) room = Math.max(room, mark.room(bar, next));
  }
  return room;
}

/** The bands above whose texts may reach into the next bar. */
export const overhangingBands = (bar: MeasuredBar): readonly number[] =>
  bar.marks.flatMap((mark) => mark.overhangs?.(bar) ?? []);

/** The columns with room for the chord names, syllables, ornaments and barres of their beats. */
export function widenForTexts(
  columns: readonly TickColumn[],
  { marks, effects, spanners }: Pick<MeasuredBar, "marks" | "effects" | "spanners">,
  kind: StaffKind,
  metrics: EngraveMetrics,
): readonly TickColumn[] {
  const texts = [...beatTextsOf(marks, effects.bands), ...barreTextsOf(spanners.spans, metrics)];
  if (texts.length === 0) return columns;
  const rooms = textRooms(columns, texts);
  const before = columns.map((column) => beforeMoment(column, kind, metrics));
  return columns.map((column, index) => {
    const textRoom = Math.max(column.textRoom, rooms[index]!);
    const width = before[index]! + textRoom - (before[index + 1] ?? 0);
    return textRoom > 0 ? { ...column, textRoom, width: Math.max(column.width, width) } : column;
  });
}

/** Between chord names, or syllables, of neighbouring beats. Staff spaces. */
const GAP = 0.8;

/** A longer text does not push the notes apart. Its neighbours make way for it. */
const WIDEST = 12;

/** A text that belongs to one beat, with its reach to both sides of the beat's moment. Staff spaces. */
interface BeatText {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** Texts of different rows pass each other. */
  readonly row: string;
  readonly before: number;
  readonly after: number;
}

/** What must stay at its beat: chord names, syllables and the like, and ornaments. */
function beatTextsOf(marks: readonly BarMark[], effects: readonly BandEffect[]): readonly BeatText[] {
  const texts: BeatText[] = [];
  for (const { band, width, voiceIndex, beatIndex } of marks.flatMap(({ centred }) => centred ?? [])) {
    const half = Math.min(width, WIDEST) / 2;
    texts.push({ voiceIndex, beatIndex, row: `text ${band}`, before: half, after: half });
  }
  for (const { side, band, symbol, stack, voiceIndex, beatIndex } of effects) {
    if (symbol.kind !== "glyph") continue;
    if (side !== "above" || band !== AboveBand.ornament) continue;
    const half = glyphAdvance(symbol.glyph) / 2;
    texts.push({ voiceIndex, beatIndex, row: `${side} ${band} ${stack}`, before: half, after: half });
  }
  return texts;
}

/** The labels of barres begin at their beats, and each needs room to end before the next. */
const barreTextsOf = (spans: readonly BarSpan[], metrics: EngraveMetrics): readonly BeatText[] =>
  spans.flatMap(({ kind, variant, voiceIndex, fromBeat }) => {
    if (kind !== "barre") return [];
    const width = textWidth(spannerLabel(kind, variant)!, metrics.effectTextSize, metrics.textAdvanceRatios);
    return [{ voiceIndex, beatIndex: fromBeat, row: kind, before: 0, after: width }];
  });

const isBeatOf = (cell: ColumnCell, { voiceIndex, beatIndex }: BeatText): boolean =>
  !cell.isGrace && cell.voiceIndex === voiceIndex && cell.beatIndex === beatIndex;

type PlacedText = BeatText & { readonly column: number };

/** The texts with the columns of their beats, row by row, each from left to right. */
function placedRows(
  columns: readonly TickColumn[],
  texts: readonly BeatText[],
): readonly (readonly PlacedText[])[] {
  const rows = new Map<string, PlacedText[]>();
  for (const [column, { cells }] of columns.entries()) {
    for (const text of texts) {
      if (!cells.some((cell) => isBeatOf(cell, text))) continue;
      const row = rows.get(text.row) ?? [];
      row.push({ ...text, column });
      rows.set(text.row, row);
    }
  }
  return [...rows.values()];
}

/**
 * The least distance from each column's moment to the next one's, so that the texts at them stay apart. Columns
 * between two texts share it by their time.
 */
function textRooms(columns: readonly TickColumn[], texts: readonly BeatText[]): readonly number[] {
  const rooms = columns.map(() => 0);
  for (const row of placedRows(columns, texts)) {
    for (const [index, { column: from, after }] of row.entries()) {
      const next = row[index + 1];
      const between = columns.slice(from, next?.column);
      const ticks = between.reduce((sum, column) => sum + column.ticks, 0);
      const room = after + (next ? GAP + next.before : 0);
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
