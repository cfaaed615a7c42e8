import { glyphMetrics, type Point, type Primitive, type TextPrimitive } from "@quavrelle/paint";
import { line, point, text, textWidth } from "../draw.ts";
import { cellStemX } from "../heads.ts";
import type { NoteAnchorLookup } from "../links/note-anchors.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { CellSite, CellSiteLookup } from "../places.ts";
import { drawsNoteheads, gapsBehind, type LineGap, stepsY } from "../staves.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BendEntry, BendGraph, BendGroupLayout } from "../types/bends.ts";
import { type Box, type Curve, cutCurve } from "./cutting.ts";
import {
  type BendAxis,
  halfSmallHead,
  headBendAxis,
  SMALL_HEAD_GAP,
  smallAccidentalWidth,
  smallHead,
} from "./helper-heads.ts";
import {
  groupBends,
  headBendGroupLayout,
  highestHeadTop,
  LABEL_LINE,
  tabBendGroupLayout,
} from "./measure-bends.ts";
import { bendValueText } from "./shapes.ts";

/** The bends of a staff bar with their arrows, values and small heads, and the holes for these values in its lines. */
export function emitBends(context: BendEmitContext): {
  readonly primitives: readonly Primitive[];
  readonly gaps: readonly LineGap[];
} {
  const { staff, metrics, pxPerSpace: px } = context;
  const isTab = !drawsNoteheads(staff.kind);
  const bends = context.graphs.filter((graph) => graph.kind === "bend");
  if (bends.length === 0) return { primitives: [], gaps: [] };
  const topOf = ({ voiceIndex, beatIndex, string, graceIndex }: BendGraph) => {
    const note = context.anchorOf(voiceIndex, beatIndex, string, graceIndex);
    return note && (note.y - note.halfHeight - staff.top) / px;
  };
  const highestOf = ({ voiceIndex, beatIndex, graceIndex }: BendGraph) =>
    highestHeadTop(context.siteOf(voiceIndex, beatIndex, graceIndex)?.cell.heads ?? []);
  const primitives: Primitive[] = [];
  const labels: BendLabel[] = [];
  for (const group of groupBends(bends)) {
    const layout = isTab
      ? tabBendGroupLayout(group, staff.lineCount, metrics)
      : headBendGroupLayout(group, topOf, highestOf(group.leader), metrics);
    const leader = placeBend(group.leader, layout, context, undefined);
    if (!leader) continue;
    const segments = segmentsOf(leader);
    const accidentals = accidentalBoxes(leader, context);
    for (const segment of segments) {
      const { from, to, change, toIndex } = segment;
      primitives.push(...emitSegmentLine(segment, accidentals, metrics, px));
      if (change === 0) continue;
      primitives.push(arrowHead(to, metrics.bendArrowSize * px, change > 0));
      const slot = layout.slots.find((candidate) => candidate.toIndex === toIndex);
      if (!slot) continue;
      const label = bendLabelOf(slot.values, to.x, Math.min(from.y, to.y), metrics, px);
      labels.push(toIndex === 0 ? clearOfStem(label, leader, context) : label);
    }
    for (const member of group.members) {
      const placed = member === group.leader ? leader : placeBend(member, layout, context, leader);
      if (!placed) continue;
      const own = segmentsOf(placed).filter((segment) => !segments.some((other) => isSame(segment, other)));
      primitives.push(...own.flatMap((segment) => emitSegmentLine(segment, accidentals, metrics, px)));
      primitives.push(...emitPointHeads(placed, context));
    }
  }
  const values = emitBendLabels(labels, metrics, px);
  return {
    primitives: [...primitives, ...values],
    gaps: isTab ? [] : values.flatMap((value) => gapsBehind(inkOf(value, metrics), staff, px)),
  };
}

/** Digits and letters are hardly higher than seven tenths of their size. */
function inkOf({ text: value, x, y, size }: TextPrimitive, metrics: EngraveMetrics) {
  const half = textWidth(value, size, metrics.textAdvanceRatios) / 2;
  return { left: x - half, right: x + half, top: y - 0.35 * size, bottom: y + 0.35 * size };
}

/** Pixels from the system's top. */
interface BendEmitContext {
  readonly graphs: readonly BendEntry[];
  readonly anchorOf: NoteAnchorLookup;
  readonly siteOf: CellSiteLookup;
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** A bend where it is drawn. */
interface PlacedBend {
  readonly graph: BendGraph;
  readonly points: readonly Point[];
  readonly riseFrom: Point | undefined;
  /** Where its curve goes on from the first point. */
  readonly leaveX: number;
  readonly site: CellSite;
  readonly xAt: BendAxis;
}

/** Undefined for a bend whose note is not drawn. */
function placeBend(
  graph: BendGraph,
  layout: BendGroupLayout,
  context: BendEmitContext,
  leader: PlacedBend | undefined,
): PlacedBend | undefined {
  const { staff, metrics, pxPerSpace: px } = context;
  const { voiceIndex, beatIndex, graceIndex, string, points } = graph;
  const isTab = !drawsNoteheads(staff.kind);
  const path = layout.paths.get(graph)!;
  const site = context.siteOf(voiceIndex, beatIndex, graceIndex);
  if (!site) return undefined;
  const note = context.anchorOf(voiceIndex, beatIndex, string, graceIndex);
  if (!note) return undefined;
  const columnEnd = site.placed.x + site.placed.width;
  const isUnbent = points[0]!.value === 0;
  // Straight up from a bent fret, an arrow would strike out the frets above it.
  const top = Math.min(...[...layout.paths.keys()].map((member) => member.string));
  const strikes = site.placed.column.cells.some(({ frets }) => frets.some((fret) => fret.string < top));
  const risesBeside = path.riseFrom !== undefined && strikes;
  const ownX = risesBeside ? note.end + metrics.onNoteGap * px : note.x;
  const bentX = leader ? leader.points[0]!.x : ownX;
  const startX = isUnbent ? note.lineStart : bentX;
  const xAt =
    leader?.xAt ??
    (isTab
      ? tabBendAxis(startX, columnEnd, metrics, px)
      : headBendAxis(site.cell, site.x, columnEnd, metrics, px));
  const placed = points.map(({ offset }, index) =>
    point(offset === 0 ? startX : xAt(offset), staff.top + path.ys[index]! * px),
  );
  const riseFrom =
    path.riseFrom === undefined ? undefined : point(placed[0]!.x, staff.top + path.riseFrom * px);
  // A curve from a bent note leaves out the stem that stands there.
  const isFree = isTab || isUnbent || graceIndex !== undefined || site.cell.stemDirection === "down";
  const leaveX = isFree ? startX : cellStemX(site.cell, site.x, staff.kind, px) + metrics.onNoteGap * px;
  return { graph, points: placed, riseFrom, leaveX, site, xAt };
}

/** On tablature, the points of a bend lie between its fret number and the end of the column. */
function tabBendAxis(startX: number, columnEnd: number, metrics: EngraveMetrics, px: number): BendAxis {
  const endX = Math.max(startX, columnEnd - (metrics.bendEndPadding + metrics.bendArrowSize / 2) * px);
  return (offset) => pointX(startX, endX, offset);
}

/** X at an offset of 0 to 60 across a beat. */
export const pointX = (startX: number, endX: number, offset: number): number =>
  startX + ((endX - startX) * offset) / 60;

interface BendSegment {
  readonly from: Point;
  readonly to: Point;
  /** How far the value changes. */
  readonly change: number;
  readonly value: number;
  readonly toIndex: number;
  readonly isLast: boolean;
}

function segmentsOf({ graph, points, riseFrom, leaveX }: PlacedBend): readonly BendSegment[] {
  const segments: BendSegment[] = [];
  let from = riseFrom && { at: riseFrom, value: 0 };
  graph.points.forEach(({ value }, toIndex) => {
    const to = points[toIndex]!;
    const isLast = toIndex === points.length - 1;
    if (from) segments.push({ from: from.at, to, change: value - from.value, value, toIndex, isLast });
    from = { at: toIndex === 0 ? point(leaveX, to.y) : to, value };
  });
  return segments;
}

const isNear = (a: Point, b: Point) => Math.abs(a.x - b.x) < 1e-6 && Math.abs(a.y - b.y) < 1e-6;
const isSame = (a: BendSegment, b: BendSegment) => isNear(a.from, b.from) && isNear(a.to, b.to);

function emitSegmentLine(
  { from, to, change, value, isLast }: BendSegment,
  accidentals: readonly Box[],
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const thickness = metrics.bendLineThickness * px;
  if (change === 0) {
    const dashes = value === 0 ? [] : holdDashes(from.x, to.x, from.y, metrics, px);
    const isJoint = value !== 0 && dashes.length === 0 && !isLast;
    return isJoint ? [line(from.x, from.y, to.x, from.y, thickness)] : dashes;
  }
  if (to.x <= from.x) return [line(from.x, from.y, to.x, to.y, thickness)];
  const arrow = metrics.bendArrowSize * px;
  if (Math.abs(to.y - from.y) < arrow * (1 - 1e-9)) return [];
  // Leaves level and arrives upright, short of the end by the arrowhead.
  const end = point(to.x, to.y + (to.y < from.y ? arrow : -arrow));
  const segment = { control1: point((from.x + to.x) / 2, from.y), control2: point(to.x, from.y), to: end };
  return accidentals
    .reduce<readonly Curve[]>(
      (pieces, box) => pieces.flatMap((piece) => cutCurve(piece, box, LEAST_LEAD * px)),
      [{ start: from, segment }],
    )
    .map((piece) => ({
      kind: "curve",
      role: "main",
      start: piece.start,
      segments: [piece.segment],
      mode: "stroke",
      thickness,
    }));
}

/** What must be left of a curve before an accidental, in staff spaces. */
const LEAST_LEAD = 1;

/** Dashes for a bend that is held; the last one ends where the bend does. One or two alone would read as a minus: none. */
function holdDashes(x1: number, x2: number, y: number, metrics: EngraveMetrics, px: number): Primitive[] {
  const dash = metrics.bendDashLength * px;
  const thickness = metrics.bendLineThickness * px;
  if (!(x2 > x1 && dash > 0)) return [];
  const dashes: Primitive[] = [];
  for (let end = x2; end - dash > x1 + dash; end -= 2 * dash) {
    dashes.push(line(end - dash, y, end, y, thickness));
  }
  return dashes.length > 2 ? dashes : [];
}

/** The accidentals of a bend's small heads, which its curve leaves out. */
function accidentalBoxes(
  { site, xAt }: PlacedBend,
  { staff, metrics, pxPerSpace: px }: BendEmitContext,
): readonly Box[] {
  return site.cell.bendHeads.flatMap((head) => {
    if (head.at !== "point" || !head.accidental) return [];
    const right = xAt(head.offset) - halfSmallHead(metrics) * px;
    const { bbox } = glyphMetrics(head.accidental);
    const y = stepsY(staff, head.steps);
    const size = metrics.graceScale * px;
    return {
      left: right - (smallAccidentalWidth([head], metrics) + SMALL_HEAD_GAP) * px,
      right,
      top: y + bbox.y0 * size,
      bottom: y + bbox.y1 * size,
    };
  });
}

function arrowHead({ x, y }: Point, size: number, pointsUp: boolean): Primitive {
  const base = y + (pointsUp ? size : -size);
  const points = [point(x, y), point(x - size / 2, base), point(x + size / 2, base)];
  return { kind: "path", role: "main", points, mode: "fill", thickness: 0 };
}

/** The small heads at the pitches that a bend reaches, under the arrowheads. */
function emitPointHeads(
  { graph, site, xAt }: PlacedBend,
  { staff, metrics, pxPerSpace }: BendEmitContext,
): readonly Primitive[] {
  return site.cell.bendHeads
    .filter(({ at, string }) => at === "point" && string === graph.string)
    .flatMap((head) => smallHead(head, xAt(head.offset), staff, metrics, pxPerSpace * metrics.graceScale));
}

/** The values at one arrowhead, from the lowest up. */
interface BendLabel {
  readonly texts: readonly string[];
  readonly x: number;
  readonly halfWidth: number;
  /** The lower edge of the lowest value. */
  readonly bottom: number;
  readonly top: number;
}

/** A stack of values over the higher end of a bend's arrow. */
function bendLabelOf(
  values: readonly number[],
  x: number,
  highestY: number,
  metrics: EngraveMetrics,
  px: number,
): BendLabel {
  const size = metrics.effectTextSize * px;
  const texts = values.map(bendValueText).filter((value) => value !== "");
  const widths = texts.map((value) => textWidth(value, size, metrics.textAdvanceRatios));
  const bottom = highestY - metrics.bendLabelPadding * px;
  const height = size * (1 + (texts.length - 1) * LABEL_LINE);
  return { texts, x, halfWidth: Math.max(0, ...widths) / 2, bottom, top: bottom - height };
}

/** A note that is bent before it sounds has its arrow beside its stem, which must not run through the value. */
function clearOfStem(
  label: BendLabel,
  { riseFrom, site: { cell, x } }: PlacedBend,
  { staff, metrics, pxPerSpace: px }: BendEmitContext,
): BendLabel {
  if (!riseFrom || !drawsNoteheads(staff.kind) || cell.stemDirection === "down") return label;
  const end = cellStemX(cell, x, staff.kind, px) - metrics.onNoteGap * px;
  return { ...label, x: Math.min(label.x, end - label.halfWidth) };
}

function emitBendLabels(
  labels: readonly BendLabel[],
  metrics: EngraveMetrics,
  px: number,
): readonly TextPrimitive[] {
  const size = metrics.effectTextSize * px;
  const shown = labels.filter((label) => label.texts.length > 0).sort((a, b) => a.x - b.x);
  const xs = separate(shown, 0.4 * px);
  return shown.flatMap(({ texts, bottom }, index) =>
    texts.map((value, line) =>
      text(value, xs[index]!, bottom - size / 2 - line * LABEL_LINE * size, size, "middle"),
    ),
  );
}

/** The places of the labels, moved sideways where they would cover each other. */
function separate(labels: readonly BendLabel[], gap: number): readonly number[] {
  const xs = labels.map((label) => label.x);
  for (let round = 0; round < ROUNDS; round += 1) {
    let hasMoved = false;
    for (const [right, b] of labels.entries()) {
      for (const [left, a] of labels.slice(0, right).entries()) {
        const overlap = a.halfWidth + b.halfWidth + gap - (xs[right]! - xs[left]!);
        if (a.top >= b.bottom || b.top >= a.bottom || overlap <= 1e-9) continue;
        xs[left]! -= overlap / 2;
        xs[right]! += overlap / 2;
        hasMoved = true;
      }
    }
    if (!hasMoved) break;
  }
  return xs;
}

/** How often labels that were pushed apart may push their neighbours. */
const ROUNDS = 8;
