import { remember } from "@quavrelle/model";
import {
  type EngravedSystem,
  glyphOutline,
  type Point,
  type Primitive,
  type PrimitiveSegment,
  type TextPrimitive,
} from "@quavrelle/paint";

/** The box that a primitive's ink stays within, in the coordinates of its system. It may be wider than the ink. */
export interface Bounds {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/**
 * Visits the primitives of a system whose bounds pass a test, in painting order, with the place to which their list
 * is moved. Lists that miss it as a whole cost next to nothing.
 */
export function visitPrimitives(
  { segments }: EngravedSystem,
  isMeant: (bounds: Bounds) => boolean,
  visit: (bounds: Bounds, primitive: Primitive, segment: PrimitiveSegment) => void,
): void {
  for (const segment of segments) {
    const { primitives, x, y } = segment;
    const { each, all } = boundsOf(primitives);
    if (!isMeant(moveBounds(all, x, y))) continue;
    for (const [index, own] of each.entries()) {
      const bounds = moveBounds(own, x, y);
      if (isMeant(bounds)) visit(bounds, primitives[index]!, segment);
    }
  }
}

interface Span {
  readonly from: number;
  readonly to: number;
}

const span = (from: number, to: number, margin = 0): Span => ({ from: from - margin, to: to + margin });

const pointsOf = (primitive: Extract<Primitive, { kind: "path" | "curve" }>): readonly Point[] =>
  primitive.kind === "path"
    ? primitive.points
    : [primitive.start, ...primitive.segments.flatMap((s) => [s.control1, s.control2, s.to])];

/** Wide enough for any anchor and any typeface. */
const textReach = (text: TextPrimitive): number => text.size * (text.text.length + 1);

function spanAlong(primitive: Primitive, axis: "x" | "y"): Span {
  const start = "x" in primitive ? primitive[axis] : 0;
  switch (primitive.kind) {
    case "line": {
      const end = axis === "x" ? primitive.x2 : primitive.y2;
      return span(Math.min(start, end), Math.max(start, end), primitive.thickness / 2);
    }
    case "rect": {
      const length = axis === "x" ? primitive.width : primitive.height;
      return span(start, start + length, primitive.filled ? 0 : primitive.thickness / 2);
    }
    case "glyph": {
      const box = glyphOutline(primitive.glyph)?.bbox ?? { x0: 0, y0: 0, x1: 0, y1: 0 };
      const [from, to] = axis === "x" ? [box.x0, box.x1] : [box.y0, box.y1];
      return span(start + from * primitive.size, start + to * primitive.size);
    }
    case "text": {
      const isAlong = (primitive.orientation === "vertical") === (axis === "y");
      return span(start, start, isAlong ? textReach(primitive) : primitive.size);
    }
    default: {
      const values = pointsOf(primitive).map((point) => point[axis]);
      const margin = primitive.mode === "stroke" ? primitive.thickness / 2 : 0;
      return span(Math.min(...values), Math.max(...values), margin);
    }
  }
}

export function horizontalBounds(primitive: Primitive): Pick<Bounds, "left" | "right"> {
  const { from, to } = spanAlong(primitive, "x");
  return { left: from, right: to };
}

export function verticalBounds(primitive: Primitive): Pick<Bounds, "top" | "bottom"> {
  const { from, to } = spanAlong(primitive, "y");
  return { top: from, bottom: to };
}

export const moveBounds = ({ left, right, top, bottom }: Bounds, x: number, y: number): Bounds => ({
  left: left + x,
  right: right + x,
  top: top + y,
  bottom: bottom + y,
});

/** The bounds of every primitive of a list, and of all together. */
interface ListBounds {
  readonly each: readonly Bounds[];
  readonly all: Bounds;
}

/** Measured once for each list, so that a tile of a very long system costs little more than its own primitives. */
export const boundsOf = remember((primitives: readonly Primitive[]): ListBounds => {
  const all = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
  const each = primitives.map((primitive): Bounds => {
    const { left, right } = horizontalBounds(primitive);
    const { top, bottom } = verticalBounds(primitive);
    all.left = Math.min(all.left, left);
    all.right = Math.max(all.right, right);
    all.top = Math.min(all.top, top);
    all.bottom = Math.max(all.bottom, bottom);
    return { left, right, top, bottom };
  });
  return { each, all };
});
