import type { GlyphName } from "./glyphs.ts";

/**
 * The display list: what an engraved score is drawn from. Lengths are pixels, y grows downwards, and (x, y)
 * counts from the origin of the segment that holds the primitive (a system, a header or a page).
 * Primitives carry roles instead of colours, so one engraving can be painted in any theme.
 */
export type Primitive =
  LinePrimitive | TextPrimitive | GlyphPrimitive | RectPrimitive | PathPrimitive | CurvePrimitive;

export type PrimitiveRole = "main" | "staffLine" | "barSeparator" | "barNumber" | "scoreInfo";

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface LinePrimitive {
  readonly kind: "line";
  readonly role: PrimitiveRole;
  readonly x: number;
  readonly y: number;
  readonly x2: number;
  readonly y2: number;
  readonly thickness: number;
}

/** Where a text stands on its x: it starts there when absent. */
export type TextAnchor = "start" | "middle" | "end";
export type TextOrientation = "horizontal" | "vertical";

export interface TextPrimitive {
  readonly kind: "text";
  readonly role: PrimitiveRole;
  readonly x: number;
  /** The text's vertical middle. */
  readonly y: number;
  readonly text: string;
  /** Font size. */
  readonly size: number;
  readonly anchor?: TextAnchor;
  /** A vertical text is turned a quarter turn counter-clockwise about (x, y) and reads upwards. */
  readonly orientation?: TextOrientation;
}

export interface GlyphPrimitive {
  readonly kind: "glyph";
  readonly role: PrimitiveRole;
  readonly x: number;
  readonly y: number;
  readonly glyph: GlyphName;
  /** Pixels per staff space, by which the outline is scaled. */
  readonly size: number;
}

interface RectPrimitive {
  readonly kind: "rect";
  readonly role: PrimitiveRole;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly filled: boolean;
  /** Width of the outline of a rectangle that is not filled. */
  readonly thickness: number;
}

/** "fill" closes the shape and fills it; "stroke" draws it open. */
export type ShapeMode = "fill" | "stroke";

interface PathPrimitive {
  readonly kind: "path";
  readonly role: PrimitiveRole;
  readonly points: readonly Point[];
  readonly mode: ShapeMode;
  readonly thickness: number;
}

/** One cubic Bézier segment, starting where the one before it ended. */
export interface CurveSegment {
  readonly control1: Point;
  readonly control2: Point;
  readonly to: Point;
}

export interface CurvePrimitive {
  readonly kind: "curve";
  readonly role: PrimitiveRole;
  readonly start: Point;
  readonly segments: readonly CurveSegment[];
  readonly mode: ShapeMode;
  readonly thickness: number;
}
