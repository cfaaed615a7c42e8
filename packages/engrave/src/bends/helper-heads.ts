import type { StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, glyphMetrics, type Point, type Primitive } from "@quavrelle/paint";
import { dotsWidthOf, emitLedgerLines } from "../bar/cells.ts";
import { glyph, point } from "../draw.ts";
import { bendPrefixLayout, bodyX, headCenterX, headStartX, headWidthOf, widestHead } from "../heads.ts";
import { arcHeight } from "../links/arcs.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stepsY } from "../staves.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { BendHead, WhammyHead } from "../types/bends.ts";
import type { ColumnCell, StaffBeat } from "../types/measured.ts";

/*
 * On a staff with noteheads, small heads stand under the arrows of a bend, at the pitches that it reaches. The
 * arrows follow each other in time, but never so closely that a head covers another one or its note.
 */

/** The room that a cell needs for its notes and the small heads after them; 0 without such heads. */
export function smallHeadsSpan(cell: ColumnCell, metrics: EngraveMetrics): number {
  const { heads, whammyHeads, bendHeads } = cell;
  if (heads.length === 0 || whammyHeads.length + bendHeads.length === 0) return 0;
  return Math.max(whammyHeads.length > 0 ? whammySpan(cell, metrics) : 0, bendSpan(cell, metrics));
}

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

/** The room for the small heads of a cell's bends, after its notes; 0 without any. */
function bendHeadsWidth(cell: ColumnCell, metrics: EngraveMetrics): number {
  const arrivals = arrivalsOf(cell, metrics);
  if (arrivals.length === 0) return 0;
  return arrivals.reduce((sum, { distance }) => sum + distance, smallHeadEndRoom(metrics));
}

/** From the middle of the last small head, with its ledger line, to the end of the column. Staff spaces. */
const smallHeadEndRoom = (metrics: EngraveMetrics): number =>
  halfSmallHead(metrics) + metrics.legerLineExtension * metrics.graceScale + metrics.bendEndPadding;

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

/** Between a note and the first arrow of its bend, in staff spaces. */
const LEAST_CURVE = 1.6;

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

export const halfSmallHead = (metrics: EngraveMetrics): number =>
  (glyphAdvance("noteheadBlack") * metrics.graceScale) / 2;

/** Between neighbouring glyphs, in staff spaces. */
export const SMALL_HEAD_GAP = 0.2;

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

/** A small head centred on x, with its ledger lines and the accidental before it. */
export function smallHead(
  { steps, accidental }: Pick<BendHead, "steps" | "accidental">,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  size: number,
): readonly Primitive[] {
  const width = glyphAdvance("noteheadBlack") * size;
  const left = x - width / 2;
  const y = stepsY(staff, steps);
  const head = glyph("noteheadBlack", left, y, size);
  return [
    ...emitLedgerLines([{ steps, left, right: left + width }], staff, metrics, size),
    ...(accidental ? [glyph(accidental, left - (glyphAdvance(accidental) + 0.2) * size, y, size)] : []),
    head,
  ];
}

/*
 * A whammy on a staff with noteheads is shown by small heads at the pitches it reaches, joined by arcs to the
 * note of the same string.
 */

/** The small heads that show a whammy's pitches on a staff with noteheads. */
export function emitWhammyHelpers(
  staffBar: StaffBarLayout,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const primitives: Primitive[] = [];
  for (const placed of staffBar.columns) {
    const lastX = placed.x + placed.width - smallHeadEndRoom(metrics) * pxPerSpace;
    for (const cell of placed.column.cells) {
      if (cell.isGrace || cell.bendHeads.length + cell.whammyHeads.length === 0) continue;
      primitives.push(...emitCell(cell, bodyX(placed, pxPerSpace), lastX, staff, metrics, pxPerSpace));
    }
  }
  return primitives;
}

/** The small heads of one beat. `lastX` is the middle of the last of them. */
function emitCell(
  cell: ColumnCell,
  x: number,
  lastX: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const small = px * metrics.graceScale;
  const halfSmall = (glyphAdvance("noteheadBlack") * small) / 2;
  const strings = whammyHelperStrings(cell);
  return strings.flatMap((string, index): readonly Primitive[] => {
    const direction = tentDirection(index, strings.length, cell.stemDirection);
    const note = cell.heads.find((head) => head.string === string);
    const noteX = note ? headCenterX(cell, note, x, cell.stemDirection, px) : lastX;
    let last = note && edgeOf(noteX, stepsY(staff, note.steps), note.glyph, px, direction);
    const primitives: Primitive[] = [];
    const before = cell.bendHeads.find((head) => head.at === "pre" && head.whammy && head.string === string);
    if (before && last) {
      const headX = x + bendPrefixLayout(cell.bendHeads, metrics.graceScale)!.headX * px + halfSmall;
      const start = edgeOf(headX, stepsY(staff, before.steps), "noteheadBlack", small, direction);
      primitives.push(...tent(start, last, direction, metrics, px));
    }
    for (const reached of cell.whammyHeads) {
      if (reached.string !== string) continue;
      const centerX = reached.at === "end" ? lastX : (noteX + lastX) / 2;
      primitives.push(...smallHead(reached, centerX, staff, metrics, small));
      const head = edgeOf(centerX, stepsY(staff, reached.steps), "noteheadBlack", small, direction);
      if (last) primitives.push(...tent(last, head, direction, metrics, px));
      last = head;
    }
    return primitives;
  });
}

/** The strings with small heads: first those dipped before the note, then the others, each once. */
export function whammyHelperStrings(
  beat: Pick<StaffBeat, "bendHeads" | "whammyHeads">,
): readonly (number | undefined)[] {
  const before = beat.bendHeads.filter((head) => head.at === "pre" && head.whammy);
  return [...new Set([...before, ...beat.whammyHeads].map((head) => head.string))];
}

/** Which way the arcs of one of several strings bulge; those of a single string keep away from the stem. */
export function tentDirection(index: number, count: number, stemDirection: StemDirection): StemDirection {
  if (count === 1) return stemDirection === "up" ? "down" : "up";
  return index > 0 && index >= Math.floor(count / 2) ? "down" : "up";
}

/** A pointed arc between two heads; none between heads at one place. */
function tent(
  from: Point,
  to: Point,
  direction: StemDirection,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const dx = to.x - from.x;
  const dy = to.y - from.y;
  const length = Math.hypot(dx, dy);
  if (length === 0) return [];
  const height = arcHeight(dx, metrics, px) * (direction === "up" ? 1 : -1);
  const apex = point(
    (from.x + to.x) / 2 + (height * dy) / length,
    (from.y + to.y) / 2 - (height * dx) / length,
  );
  const thickness = metrics.bendLineThickness * px;
  return [{ kind: "path", role: "main", points: [from, apex, to], mode: "stroke", thickness }];
}

/** Where an arc meets a head: at its upper or lower edge. */
function edgeOf(
  x: number,
  y: number,
  name: Parameters<typeof glyphMetrics>[0],
  size: number,
  direction: StemDirection,
) {
  const { bbox } = glyphMetrics(name);
  return point(x, y + (direction === "up" ? bbox.y0 : bbox.y1) * size);
}
