/*
 * Shifts drawings by dx and dy, returning new primitives and leaving the given ones untouched.
 */
import type { Point, Primitive } from "@quavrelle/paint";

function movePrimitive(p: Primitive, dx: number, dy: number): Primitive {
  const movePoint = ({ x, y }: Point): Point => ({ x: x + dx, y: y + dy });
  switch (p.kind) {
    case "line":
      return { ...p, x: p.x + dx, y: p.y + dy, x2: p.x2 + dx, y2: p.y2 + dy };
    case "path":
      return { ...p, points: p.points.map(movePoint) };
    case "curve":
      return {
        ...p,
        start: movePoint(p.start),
        segments: p.segments.map(({ control1, control2, to }) => ({
          control1: movePoint(control1),
          control2: movePoint(control2),
          to: movePoint(to),
        })),
      };
    // Kinds without a case of their own are moved by x and y alone, so a kind that holds further
    // absolute coordinates needs its own case, as "line" does for x2 and y2.
    default:
      return { ...p, x: p.x + dx, y: p.y + dy };
  }
}

/** The same drawing elsewhere. */
export const movePrimitives = (
  primitives: readonly Primitive[],
  dx: number,
  dy: number,
): readonly Primitive[] => primitives.map((primitive) => movePrimitive(primitive, dx, dy));
