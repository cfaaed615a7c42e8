import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import type { SystemFrame } from "../lay-systems.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { cellOnTimeX } from "../places.ts";
import type { AlignedSystem } from "../types/aligned.ts";
import type { StaffKind } from "../types/context.ts";
import { AboveBand, type BandEffect, BelowBand, type Placement } from "../types/marks.ts";
import type { ColumnCell, MeasuredBar, TickColumn } from "../types/measured.ts";
import { beatTextBlocks } from "./beat-texts.ts";
import { navigationBlocks } from "./navigation.ts";
import { sectionBlocks } from "./section.ts";
import { emitRamps, tempoBlocks, tempoWidth } from "./tempo.ts";
import { makeWay, TEXT_GAP, type TextBlock } from "./texts.ts";

/**
 * The width of a bar's beat texts side by side, for the band that needs most and goes on in the next bar. Centred
 * ones have made their beats wide enough.
 */
function beatTextWidth({ beatText }: MeasuredBar, next: MeasuredBar): number {
  if (beatText.placements.length === 0 || next.beatText.placements.length === 0) return 0;
  const widths = new Map<number, number>();
  for (const { band, width, align } of beatText.placements) {
    if (align === "center") continue;
    if (next.beatText.above[band]! > 0) widths.set(band, (widths.get(band) ?? 0) + width + TEXT_GAP);
  }
  return Math.max(0, ...widths.values());
}

/**
 * The width in staff spaces that a bar needs for what is written over it; 0 when all of it may run on over the next
 * one. Without a next bar it is the end of the system. Instructions to jump never leave their bar.
 * What belongs to the whole score stands over the first staff only.
 */
export function textRoom(
  bar: MeasuredBar,
  isFirstStaff: boolean,
  metrics: EngraveMetrics,
  next: MeasuredBar = bar,
): number {
  let room = beatTextWidth(bar, next);
  // A mark that is not the first must not be read as that of the next bar.
  if (isFirstStaff && (bar.tempo.marks.length > 1 || next.tempo.marks.length > 0)) {
    room = Math.max(room, tempoWidth(bar.tempo, metrics));
  }
  if (room > 0) room += bar.leftPad;
  if (!isFirstStaff) return room;
  const { section, navigation, barLines } = bar;
  const barLineWidth = (barLines.left?.width ?? 0) + barLines.right.width;
  if (navigation.width > 0) room = Math.max(room, barLineWidth + navigation.width);
  return section && next.section ? Math.max(room, barLineWidth + section.width + TEXT_GAP) : room;
}

const NO_BANDS: readonly number[] = [];

/** Whether a text over a bar may run on over the next one when the bar gets no more room than it needs. */
const overhangs = (
  { columns, rightPad }: MeasuredBar,
  { align, voiceIndex, beatIndex, width }: Placement,
) => {
  if (align !== "left") return false;
  const start = columns.findIndex(({ cells }) =>
    cells.some((cell) => !cell.isGrace && cell.voiceIndex === voiceIndex && cell.beatIndex === beatIndex),
  );
  return start >= 0 && columns.slice(start).reduce((room, column) => room + column.width, rightPad) < width;
};

/** The bands above whose texts may reach into the next bar. */
export function overhangingBands(bar: MeasuredBar, metrics: EngraveMetrics): readonly number[] {
  const { section, tempo, beatText, leftPad, minWidth } = bar;
  if (!section && tempo.marks.length === 0 && beatText.placements.length === 0) return NO_BANDS;
  const bands = beatText.placements.flatMap((text) => (overhangs(bar, text) ? text.band : []));
  if (section && section.width > minWidth) bands.push(AboveBand.section);
  if (tempo.marks.length > 0 && leftPad + tempoWidth(tempo, metrics) > minWidth) bands.push(AboveBand.tempo);
  return bands;
}

/**
 * Everything that is written over one staff of a system. A text may be wider than its bar, so they are placed
 * together and make way for each other.
 */
export function emitTexts(
  { staves, bars }: AlignedSystem,
  staffIndex: number,
  { systemLeft, systemRight, metrics, pxPerSpace: px }: SystemFrame,
): readonly Primitive[] {
  const staff = staves[staffIndex]!;
  const blocks: TextBlock[] = [];
  for (const bar of bars) {
    if (bar.origin.staves[staffIndex]!.beatText.placements.length === 0) continue;
    blocks.push(...beatTextBlocks(bar.staves[staffIndex]!, staff, metrics, px));
  }
  // What belongs to the whole score stands over the first staff only.
  const scoreBars = staffIndex === 0 ? bars : [];
  const tempi = scoreBars.map((bar) => tempoBlocks(bar, staff, metrics, px));
  for (const [index, bar] of scoreBars.entries()) {
    blocks.push(...sectionBlocks(bar, staff, metrics, px), ...tempi[index]!);
    blocks.push(...navigationBlocks(bar, staff, metrics, px));
  }
  const places = makeWay(blocks, systemLeft, systemRight, px);
  let rampsFrom = systemLeft;
  const ramps = scoreBars.flatMap((bar, index) => {
    const marks = tempi[index]!.map((mark) => {
      const markX = places.get(mark)!;
      return { position: mark.position, left: markX, right: markX + mark.markWidth };
    });
    const drawn = emitRamps(bar, marks, rampsFrom, staff, metrics, px);
    const last = tempi[index]!.at(-1);
    if (last) rampsFrom = places.get(last)! + last.width;
    return drawn;
  });
  return [...blocks.flatMap((block) => block.draw(places.get(block)!)), ...ramps];
}

/** Between chord names, or syllables, of neighbouring beats. Staff spaces. */
const GAP = 0.8;

/** A longer text does not push the notes apart. Its neighbours make way for it. */
const WIDEST = 12;

/** Where a level begins before the moment of its beat: with the head. */
const BEFORE_LEVEL = 0.6;

/** A text that belongs to one beat, with its reach to both sides of the beat's moment. Staff spaces. */
interface BeatText {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  /** Texts of different rows pass each other. */
  readonly row: string;
  readonly before: number;
  readonly after: number;
}

/** The texts that must stay at their beats: chord names, syllables and the like, and levels. */
function beatTextsOf(placements: readonly Placement[], effects: readonly BandEffect[]): readonly BeatText[] {
  const texts: BeatText[] = [];
  for (const { align, band, width, voiceIndex, beatIndex } of placements) {
    if (align !== "center") continue;
    const half = Math.min(width, WIDEST) / 2;
    texts.push({ voiceIndex, beatIndex, row: `text ${band}`, before: half, after: half });
  }
  for (const { side, band, symbol, stack, voiceIndex, beatIndex } of effects) {
    if (side !== "below" || band !== BelowBand.dynamics || symbol.kind !== "glyph") continue;
    const after = glyphAdvance(symbol.glyph) - BEFORE_LEVEL;
    texts.push({ voiceIndex, beatIndex, row: `level ${stack}`, before: BEFORE_LEVEL, after });
  }
  return texts;
}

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

/** The columns with room for the chord names, syllables and levels of their beats. */
export function widenForTexts(
  columns: readonly TickColumn[],
  placements: readonly Placement[],
  effects: readonly BandEffect[],
  kind: StaffKind,
  metrics: EngraveMetrics,
): readonly TickColumn[] {
  const texts = beatTextsOf(placements, effects);
  if (texts.length === 0) return columns;
  const rooms = textRooms(columns, texts);
  const before = columns.map((column) => beforeMoment(column, kind, metrics));
  return columns.map((column, index) => {
    const textRoom = rooms[index]!;
    const width = before[index]! + textRoom - (before[index + 1] ?? 0);
    return textRoom > 0 ? { ...column, textRoom, width: Math.max(column.width, width) } : column;
  });
}
