import type { CurveSegment, LinePrimitive, Point } from "@quavrelle/paint";
import { point } from "../draw.ts";

export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

export interface Curve {
  readonly start: Point;
  readonly segment: CurveSegment;
}

/**
 * What a box leaves of a curve that runs to the right and starts at the height of the box. A piece before the box
 * that is shorter than `shortest` is dropped: it would read as dirt.
 */
export function cutCurve(curve: Curve, box: Box, shortest: number): readonly Curve[] {
  const { start, segment } = curve;
  const isCrossed =
    box.right > start.x && box.left < segment.to.x && box.top < start.y && box.bottom > start.y;
  if (!isCrossed) return [curve];
  const after = split(curve, shareAt(curve, box.right))[1];
  return box.left - start.x < shortest ? [after] : [split(curve, shareAt(curve, box.left))[0], after];
}

/** The share of its way at which a curve that only runs to the right reaches an x. */
function shareAt(curve: Curve, x: number): number {
  let low = 0;
  let high = 1;
  while (high - low > 1e-4) {
    const share = (low + high) / 2;
    if (split(curve, share)[0].segment.to.x < x) low = share;
    else high = share;
  }
  return low;
}

/** The two parts of a curve before and after a share of its way. */
function split({ start, segment }: Curve, share: number): readonly [Curve, Curve] {
  const { control1, control2, to } = segment;
  const first = between(start, control1, share);
  const middle = between(control1, control2, share);
  const last = between(control2, to, share);
  const before = between(first, middle, share);
  const after = between(middle, last, share);
  const cut = between(before, after, share);
  return [
    { start, segment: { control1: first, control2: before, to: cut } },
    { start: cut, segment: { control1: after, control2: last, to } },
  ];
}

const between = (a: Point, b: Point, share: number): Point =>
  point(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share);

/**
 * The pieces of a line outside all boxes. What a box leaves of a line is dropped when it is shorter than
 * `shortest`: it would read as dirt beside the label.
 */
export function knockOut(
  segment: LinePrimitive,
  boxes: readonly Box[],
  shortest: number,
): readonly LinePrimitive[] {
  let pieces: readonly LinePrimitive[] = [segment];
  for (const box of boxes) {
    pieces = pieces.flatMap((piece) => {
      const range = insideRange(piece, box);
      if (!range) return [piece];
      const [enter, leave] = range;
      const least = Math.max(TOLERANCE, shortest / Math.hypot(piece.x2 - piece.x, piece.y2 - piece.y));
      const kept: LinePrimitive[] = [];
      if (enter > least) kept.push(part(piece, 0, enter));
      if (leave < 1 - least) kept.push(part(piece, leave, 1));
      return kept;
    });
  }
  return pieces;
}

/** The part of a line that lies in a box, as fractions of its length. Undefined when it misses the box. */
function insideRange(segment: LinePrimitive, box: Box): readonly [number, number] | undefined {
  const dx = segment.x2 - segment.x;
  const dy = segment.y2 - segment.y;
  let enter = 0;
  let leave = 1;
  for (const [change, room] of [
    [-dx, segment.x - box.left],
    [dx, box.right - segment.x],
    [-dy, segment.y - box.top],
    [dy, box.bottom - segment.y],
  ] as const) {
    if (change === 0 && room < 0) return undefined;
    if (change < 0) enter = Math.max(enter, room / change);
    else if (change > 0) leave = Math.min(leave, room / change);
  }
  return leave - enter > TOLERANCE ? [enter, leave] : undefined;
}

function part(segment: LinePrimitive, start: number, end: number): LinePrimitive {
  const { x, y, x2, y2 } = segment;
  const at = (fraction: number) => ({ x: x + (x2 - x) * fraction, y: y + (y2 - y) * fraction });
  const to = at(end);
  return { ...segment, ...at(start), x2: to.x, y2: to.y };
}

/** Shorter pieces are not worth drawing: a fraction of the whole line. */
const TOLERANCE = 1e-9;
