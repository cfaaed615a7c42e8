/*
 * Shifts a primitive by adding the same offset to each coordinate that holds a position, in a new
 * record; sizes and thicknesses stay as they are.
 */
import type { Point, Primitive } from "./primitives.ts";

/** The same drawing elsewhere; the same record when it does not move. */
export function movePrimitive(p: Primitive, dx: number, dy: number): Primitive {
  if (dx === 0 && dy === 0) return p;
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
    // Enough for kinds placed by x and y alone. A kind with further points needs its own case, or
    // those stay behind.
    default:
      return { ...p, x: p.x + dx, y: p.y + dy };
  }
}
