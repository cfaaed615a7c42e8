import type { CurveSegment, Point } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { Box } from "./knock-out.ts";

export interface Curve {
  readonly start: Point;
  readonly segment: CurveSegment;
}

const between = (a: Point, b: Point, share: number): Point =>
  point(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share);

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
