import type { GlyphName } from "./glyphs.ts";
import type {
  CurveSegment,
  Point,
  Primitive,
  PrimitiveRole,
  ShapeMode,
  TextAnchor,
  TextOrientation,
} from "./primitives.ts";
import type { PaintTheme } from "./theme.ts";

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** A point p lands on the device at scale × (p + (x, y)). */
export interface PaintTransform {
  readonly x: number;
  readonly y: number;
  readonly scale: number;
}

/** What a painter gets instead of a colour. A palette index outside the palette means the main colour. */
export type PaintStyle =
  | { readonly kind: "role"; readonly role: PrimitiveRole }
  | { readonly kind: "palette"; readonly index: number };

export interface PaintFont {
  readonly family: string;
  readonly size: number;
  readonly weight: number;
}

/** Draws display lists. Every operation stands alone: none relies on a colour or width that an earlier one set. */
export interface Painter {
  /** Opens a frame: sets the transform and clips to `clip`, which is given in the frame's own coordinates. */
  begin(clip: Rect, transform: PaintTransform): void;
  /** Closes the frame of the matching `begin`. */
  end(): void;
  line(x1: number, y1: number, x2: number, y2: number, thickness: number, style: PaintStyle): void;
  rect(
    x: number,
    y: number,
    width: number,
    height: number,
    style: PaintStyle,
    filled: boolean,
    thickness: number,
  ): void;
  /** Fills a glyph's outline, moved to (x, y) and scaled by `size`. */
  glyph(name: GlyphName, x: number, y: number, size: number, style: PaintStyle): void;
  /** Draws nothing without points. */
  path(points: readonly Point[], mode: ShapeMode, thickness: number, style: PaintStyle): void;
  /** Draws nothing without segments. */
  curve(
    start: Point,
    segments: readonly CurveSegment[],
    mode: ShapeMode,
    thickness: number,
    style: PaintStyle,
  ): void;
  text(
    text: string,
    x: number,
    y: number,
    font: PaintFont,
    style: PaintStyle,
    orientation?: TextOrientation,
    anchor?: TextAnchor,
  ): void;
}

function styleOf(primitive: Primitive): PaintStyle {
  return { kind: "role", role: primitive.role };
}

/** Draws one primitive with the painter's operation of its kind. */
export function paintPrimitive(painter: Painter, primitive: Primitive, theme: PaintTheme): void {
  const style = styleOf(primitive);
  const p = primitive;
  switch (p.kind) {
    case "line":
      painter.line(p.x, p.y, p.x2, p.y2, p.thickness, style);
      break;
    case "rect":
      painter.rect(p.x, p.y, p.width, p.height, style, p.filled, p.thickness);
      break;
    case "glyph":
      painter.glyph(p.glyph, p.x, p.y, p.size, style);
      break;
    case "path":
      painter.path(p.points, p.mode, p.thickness, style);
      break;
    case "curve":
      painter.curve(p.start, p.segments, p.mode, p.thickness, style);
      break;
    case "text": {
      const font = { family: theme.textFamily, size: p.size, weight: theme.textWeight };
      painter.text(p.text, p.x, p.y, font, style, p.orientation, p.anchor);
    }
  }
}
