import type { CurvePrimitive, Point } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";

/** How high an arc over a horizontal distance is, in pixels. */
export const arcHeight = (distance: number, metrics: EngraveMetrics, px: number): number =>
  Math.min(metrics.tieHeight * px, Math.abs(distance) * metrics.tieHeightSpanRatio);

/**
 * A crescent from one point to another, thickest at its middle. Its first segment is the inner edge. Undefined
 * when the points coincide.
 */
export function tieCurve(
  a: Point,
  b: Point,
  isDown: boolean,
  height: number,
  thickness: number,
): CurvePrimitive | undefined {
  const [left, right] = a.x <= b.x ? [a, b] : [b, a];
  const dx = right.x - left.x;
  const dy = right.y - left.y;
  const length = Math.hypot(dx, dy);
  if (length === 0) return undefined;
  const side = isDown ? -1 : 1;
  const at = (fraction: number, above: number) =>
    point(
      left.x + fraction * dx + (above * side * dy) / length,
      left.y + fraction * dy - (above * side * dx) / length,
    );
  const outer = height + thickness;
  return {
    kind: "curve",
    role: "main",
    start: left,
    segments: [
      { control1: at(0.25, height), control2: at(0.75, height), to: right },
      { control1: at(0.75, outer), control2: at(0.25, outer), to: left },
    ],
    mode: "fill",
    thickness: 0,
  };
}

/** The middle of a curve's first segment. */
export function curveMiddle({ start, segments }: CurvePrimitive): Point {
  const { control1, control2, to } = segments[0]!;
  const middle = (axis: "x" | "y") => (start[axis] + 3 * control1[axis] + 3 * control2[axis] + to[axis]) / 8;
  return point(middle("x"), middle("y"));
}
