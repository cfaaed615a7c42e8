import { clamp } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { cellInkWidthOf, cellNotesWidthOf } from "../bar/columns.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { cellOnTimeX } from "../places.ts";
import { restGlyph } from "../rhythm/rests.ts";
import type { Gap, GridColumn, PlacedColumn, StaffBarLayout, TimeGrid } from "../types/aligned.ts";
import type { StaffKind } from "../types/context.ts";
import type { MeasuredBar, TickColumn } from "../types/measured.ts";
import { fillGaps, spacingOf } from "./spacing.ts";

/*
 * The staves of a system share one grid of moments. Each moment has one x, at which the notes of every staff
 * sound: the middle of heads and frets. Accidentals reach to the left of it into whatever room is free.
 * Lengths in staff spaces.
 */

/** The grid of one bar, given staff by staff. */
export function timeGridOf(
  bars: readonly MeasuredBar[],
  kinds: readonly StaffKind[],
  metrics: EngraveMetrics,
): TimeGrid {
  const timed = bars.map(({ columns }) => momentsOf(columns));
  const moments = [...new Set(timed.flat())].sort((a, b) => a - b);
  const gaps = gapsOf(moments, bars);
  let lead = 0;
  const columns = bars.map((bar, staff) => {
    const own = bar.columns.map((column, index) =>
      gridColumn(column, moments.indexOf(timed[staff]![index]!), kinds[staff]!, metrics),
    );
    lead = Math.max(lead, own[0]?.before ?? 0);
    const silence = bar.emptyBarRest ? ticksOf(bar.columns) : undefined;
    for (const [index, column] of own.entries()) {
      keepFree(gaps, column, own[index + 1], silence, metrics);
    }
    return own;
  });
  return { columns, lead, spacing: spacingOf(gaps, columns, metrics) };
}

/** When each column comes. Grace notes count back from their beat, so that those of several staves meet there. */
function momentsOf(columns: readonly TickColumn[]): number[] {
  const moments: number[] = [];
  for (let index = columns.length - 1; index >= 0; index -= 1) {
    const { tick, isGrace } = columns[index]!;
    const next = columns[index + 1]?.tick === tick ? moments[index + 1]! : tick;
    moments[index] = isGrace ? next - GRACE_STEP : tick;
  }
  return moments;
}

/** Grace notes come this much before their beat, and before each other. */
const GRACE_STEP = 1 / 1024;

function gridColumn(
  column: TickColumn,
  moment: number,
  kind: StaffKind,
  metrics: EngraveMetrics,
): GridColumn {
  const cell = column.cells.find((candidate) => !candidate.isRest) ?? column.cells[0]!;
  const scale = column.isGrace ? metrics.graceScale : 1;
  const before = cellOnTimeX(cell, { x: 0, width: 0, column }, kind, scale);
  let signs = Number.POSITIVE_INFINITY;
  let notes = 0;
  let width = 0;
  for (const drawn of column.cells) {
    if (!drawn.isRest || cell.isRest) signs = Math.min(signs, drawn.prefixWidth + drawn.accidentalWidth);
    notes = Math.max(notes, cellNotesWidthOf(drawn));
    width = Math.max(width, cellInkWidthOf(drawn, metrics));
  }
  return {
    column,
    moment,
    before,
    after: Math.max(0, column.leading + width - before),
    notesBefore: before - column.leading - signs,
    notesAfter: column.leading + notes - before,
  };
}

function gapsOf(moments: readonly number[], bars: readonly MeasuredBar[]): Gap[] {
  let end = 0;
  for (const { columns } of bars) {
    const last = columns.at(-1);
    if (last) end = Math.max(end, last.tick + last.ticks);
  }
  return moments.map((moment, index) => ({
    ticks: Number.isInteger(moment) ? Math.ceil(moments[index + 1] ?? end) - moment : 0,
    shortest: Number.POSITIVE_INFINITY,
    least: 0,
  }));
}

const ticksOf = (columns: readonly TickColumn[]) => columns.reduce((sum, column) => sum + column.ticks, 0);

/**
 * Keeps room free from a column to the next one of its staff; the gaps between share it by their time. The rests of a
 * silent bar, which lasts for `silence`, need no more all together than one; grace notes before them are seen.
 */
function keepFree(
  gaps: readonly Gap[],
  current: GridColumn,
  next: GridColumn | undefined,
  silence: number | undefined,
  metrics: EngraveMetrics,
) {
  const { column, moment, after } = current;
  const end = next?.moment ?? gaps.length;
  const clearance = 2 * metrics.tabNumberGap;
  const needed = next
    ? Math.max(after + SIGN_GAP + next.before, current.notesAfter + clearance + next.notesBefore)
    : after + clearance;
  const room = silence && !column.isGrace ? (needed * column.ticks) / silence : needed;
  const lasting = silence ?? column.ticks;
  let ticks = 0;
  for (let index = moment; index < end; index += 1) ticks += gaps[index]!.ticks;
  for (let index = moment; index < end; index += 1) {
    const gap = gaps[index]!;
    const share = ticks > 0 ? gap.ticks / ticks : 1 / (end - moment);
    gap.shortest = Math.min(gap.shortest, lasting || gap.shortest);
    gap.least = Math.max(gap.least, Math.max(room, column.textRoom) * share);
  }
}

/** Between an accidental, a dot or a flag and what stands beside it, in staff spaces. Notes keep farther apart. */
const SIGN_GAP = 0.2;

/** Where the moments of a bar stand in its content, in staff spaces: what sounds together stands under each other. */
export function placeMoments(
  { lead, spacing }: TimeGrid,
  width: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): PlacedMoments {
  const room = width / pxPerSpace;
  const start = contentStart(lead + spacing.even.sum, room, metrics);
  const left = Math.max(0, room - start - metrics.marginAfterLastNote);
  const least = lead + spacing.tight.sum;
  const isOverfull = least > left;
  const widths = isOverfull ? spacing.tight.gaps : fillGaps(spacing, left - lead);
  const xs = [lead];
  for (const gap of widths) xs.push(xs.at(-1)! + gap);
  return { start, scale: isOverfull ? left / least : 1, xs };
}

export interface PlacedMoments {
  /** Before the first one. */
  readonly start: number;
  /** Below 1 in a bar that is too narrow. */
  readonly scale: number;
  /** From `start`; the last one is the end of the bar. */
  readonly xs: readonly number[];
}

/** The columns of one staff of a bar whose content begins at x, in px. */
export const placeColumns = (
  own: readonly GridColumn[],
  { start, scale, xs }: PlacedMoments,
  x: number,
  pxPerSpace: number,
): readonly PlacedColumn[] =>
  own.map(({ column, moment, before }, index) => {
    const next = own[index + 1];
    const from = xs[moment]! - before;
    const to = next ? xs[next.moment]! - next.before : xs.at(-1)!;
    return { x: x + (start + from * scale) * pxPerSpace, width: (to - from) * scale * pxPerSpace, column };
  });

/**
 * Where the notes of a bar begin in its content. The margin before them gives way when they need its room: that of the
 * bar's number still keeps them off the bar line. It grows no faster than they do, or the last note would stand nearer
 * to the bar line than the first.
 */
function contentStart(needed: number, room: number, metrics: EngraveMetrics): number {
  const { marginBeforeFirstNote, marginAfterLastNote } = metrics;
  return clamp((room - needed - marginAfterLastNote) / 2, 0, marginBeforeFirstNote);
}

/**
 * The columns of one staff in a bar whose rest stands in its middle. The column itself keeps its place: the rest begins
 * with the bar. Where one sign stands for several rests, it is that of the first.
 */
export const centreBarRest = (
  columns: readonly PlacedColumn[],
  middleX: number,
  pxPerSpace: number,
): readonly PlacedColumn[] =>
  columns.map((placed, index) =>
    index === 0 ? { ...placed, restX: restStart(placed, middleX, pxPerSpace) } : placed,
  );

/** Where the column's first rest begins when it stands on the middle. */
const restStart = ({ column }: PlacedColumn, middleX: number, pxPerSpace: number): number =>
  middleX - (glyphAdvance(restGlyph(column.cells[0]!.duration)) / 2) * pxPerSpace;

/**
 * The bars of a multi-bar rest on one staff. Their rests all stand on the middle of its sign. Their columns share the
 * bar that is shown, one after the other.
 */
export function placeOnSign(
  bars: readonly MeasuredBar[],
  x: number,
  width: number,
  middleX: number,
  pxPerSpace: number,
): Pick<StaffBarLayout, "columns" | "hiddenBars"> {
  const share = width / bars.length;
  const [shown, ...hiddenBars] = bars.map(({ columns }, bar) => {
    const own = share / columns.length;
    return columns.map((column, index) => {
      const placed = { x: x + bar * share + index * own, width: own, column };
      return { ...placed, restX: restStart(placed, middleX, pxPerSpace) };
    });
  });
  return { columns: shown!, hiddenBars };
}
