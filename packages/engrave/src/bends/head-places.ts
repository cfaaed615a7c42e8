import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { dotsWidthOf } from "../bar/dots.ts";
import { headStartX, headWidthOf } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { ColumnCell } from "../types/columns.ts";

/*
 * On a staff with noteheads, small heads stand under the arrows of a bend, at the pitches that it reaches. The
 * arrows follow each other in time, but never so closely that a head covers another one or its note.
 */

/** Between neighbouring glyphs, in staff spaces. */
export const SMALL_HEAD_GAP = 0.2;

/** Between a note and the first arrow of its bend, in staff spaces. */
const LEAST_CURVE = 1.6;

export const halfSmallHead = (metrics: EngraveMetrics): number =>
  (glyphAdvance("noteheadBlack") * metrics.graceScale) / 2;

/** What the widest accidental of some small heads takes; 0 without any. */
export function smallAccidentalWidth(
  heads: readonly { readonly accidental: GlyphName | null }[],
  metrics: EngraveMetrics,
): number {
  let width = 0;
  for (const { accidental } of heads) {
    if (accidental) width = Math.max(width, (glyphAdvance(accidental) + SMALL_HEAD_GAP) * metrics.graceScale);
  }
  return width;
}

/** A moment at which bends of a beat show small heads. */
interface Arrival {
  /** 0 to 60 across the beat. */
  readonly offset: number;
  /** Staff spaces that its heads keep from the middle of the ones before, or from the end of the notes. */
  readonly distance: number;
}

function arrivalsOf(cell: ColumnCell, metrics: EngraveMetrics): readonly Arrival[] {
  const points = cell.bendHeads.filter((head) => head.at === "point");
  const offsets = [...new Set(points.map((head) => head.offset))].sort((a, b) => a - b);
  const half = halfSmallHead(metrics);
  const ledger = metrics.legerLineExtension;
  const noteEnd = Math.max(ledger, dotsWidthOf(cell, metrics));
  return offsets.map((offset, index) => {
    const own = points.filter((head) => head.offset === offset);
    const before = index === 0 ? noteEnd : half + ledger * metrics.graceScale;
    const distance = before + SMALL_HEAD_GAP + smallAccidentalWidth(own, metrics) + half;
    return { offset, distance: index === 0 ? Math.max(LEAST_CURVE, distance) : distance };
  });
}

/** From the middle of the last small head, with its ledger line, to the end of the column. Staff spaces. */
export const smallHeadEndRoom = (metrics: EngraveMetrics): number =>
  halfSmallHead(metrics) + metrics.legerLineExtension * metrics.graceScale + metrics.bendEndPadding;

/** The room for the small heads of a cell's bends, after its notes; 0 without any. */
export function bendHeadsWidth(cell: ColumnCell, metrics: EngraveMetrics): number {
  const arrivals = arrivalsOf(cell, metrics);
  if (arrivals.length === 0) return 0;
  return arrivals.reduce((sum, { distance }) => sum + distance, smallHeadEndRoom(metrics));
}

/** X by the offset across a beat, in pixels. */
export type BendAxis = (offset: number) => number;

/** The axis of all bends of a cell, whose body begins at x and whose column ends at `columnEnd`. */
export function headBendAxis(
  cell: ColumnCell,
  x: number,
  columnEnd: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): BendAxis {
  const size = cell.isGrace ? pxPerSpace * metrics.graceScale : pxPerSpace;
  const start = headStartX(cell, x, size) + headWidthOf(cell.heads) * size;
  const end = Math.max(start, columnEnd - smallHeadEndRoom(metrics) * pxPerSpace);
  const arrivals = arrivalsOf(cell, metrics);
  const needed = arrivals.reduce((sum, { distance }) => sum + distance * pxPerSpace, 0);
  const scale = needed > 0 ? pxPerSpace * Math.min(1, (end - start) / needed) : 0;

  const knots = [{ offset: 0, x: start }];
  for (const { offset, distance } of arrivals) {
    const inTime = start + ((end - start) * offset) / 60;
    knots.push({ offset, x: Math.max(inTime, knots.at(-1)!.x + distance * scale) });
  }
  let limit = end;
  for (let index = arrivals.length; index > 0; index -= 1) {
    const knot = knots[index]!;
    knot.x = Math.min(knot.x, limit);
    limit = knot.x - arrivals[index - 1]!.distance * scale;
  }
  if (knots.at(-1)!.offset < 60) knots.push({ offset: 60, x: end });

  return (offset) => {
    const next = Math.max(
      1,
      knots.findIndex((knot) => knot.offset >= offset),
    );
    const from = knots[next - 1]!;
    const to = knots[next]!;
    return from.x + ((to.x - from.x) * (offset - from.offset)) / (to.offset - from.offset);
  };
}
