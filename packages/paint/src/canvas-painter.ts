/*
 * Turns painter operations into calls on a 2D canvas context that the caller owns. A frame lasts
 * from begin, which saves the context's state and sets transform and clip, to the matching end,
 * which restores it. In between, lines, rectangles, paths and curves build the context's current
 * path and then fill or stroke it, while glyphs are filled from cached outlines and texts are set
 * directly. Colours are looked up from style, theme and palette at each operation, so the order of
 * operations affects only what covers what.
 */
import { type GlyphName, glyphOutline } from "./glyphs.ts";
import type { Painter, PaintFont, PaintStyle, PaintTransform, Rect } from "./painter.ts";
import type { CurveSegment, Point, ShapeMode, TextAnchor, TextOrientation } from "./primitives.ts";
import { colorOf, type PaintTheme } from "./theme.ts";

/** The drawing context of a canvas, on the page or off it. */
export type CanvasContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

interface CanvasPainterOptions {
  readonly context: CanvasContext;
  /** Reads SVG path data. Asked once for each glyph. */
  readonly createPath: (data: string) => Path2D;
  readonly theme: PaintTheme;
  /** Track colours. */
  readonly palette?: readonly string[];
}

/**
 * Left and right are used because the canvas's own "start" and "end" swap sides with the text
 * direction.
 */
const TEXT_ALIGN: Readonly<Record<TextAnchor, CanvasTextAlign>> = {
  start: "left",
  middle: "center",
  end: "right",
};

/**
 * From the baseline to the middle of capitals and digits, as a part of the font size; much the same in all plain
 * fonts. The canvas's own "middle" lies lower, and frets would stand above their lines.
 */
const LETTER_MIDDLE = 0.36;

/** Draws on a canvas. */
export class CanvasPainter implements Painter {
  readonly #context: CanvasContext;
  readonly #createPath: (data: string) => Path2D;
  readonly #theme: PaintTheme;
  readonly #palette: readonly string[];
  /**
   * Outlines already parsed, kept as long as this painter; a new painter parses them again.
   */
  readonly #glyphs = new Map<GlyphName, Path2D>();

  constructor({ context, createPath, theme, palette = [] }: CanvasPainterOptions) {
    this.#context = context;
    this.#createPath = createPath;
    this.#theme = theme;
    this.#palette = palette;
  }

  begin(clip: Rect, { x, y, scale }: PaintTransform): void {
    const context = this.#context;
    context.save();
    // Replaces whatever transform the caller had, so a device pixel ratio must already be part of
    // the scale. The offsets are multiplied because they are in frame units: at scale 2 with x =
    // −100, the point 100 lands at 2 × 100 − 200 = 0.
    context.setTransform(scale, 0, 0, scale, x * scale, y * scale);
    context.beginPath();
    context.rect(clip.x, clip.y, clip.width, clip.height);
    // The transform is set before this, so the clip is read in frame coordinates. Clips can only
    // shrink within a saved state; the restore in end is what lifts this one.
    context.clip();
  }

  end(): void {
    this.#context.restore();
  }

  line(x1: number, y1: number, x2: number, y2: number, thickness: number, style: PaintStyle): void {
    // Starts afresh, as the canvas keeps its current path between operations. Without this, the
    // stroke would also draw the previous shape, or the clip rectangle left over from begin.
    this.#context.beginPath();
    this.#context.moveTo(x1, y1);
    this.#context.lineTo(x2, y2);
    this.#stroke(thickness, style);
  }

  rect(
    x: number,
    y: number,
    width: number,
    height: number,
    style: PaintStyle,
    filled: boolean,
    thickness: number,
  ): void {
    this.#context.beginPath();
    this.#context.rect(x, y, width, height);
    if (filled) this.#fill(style);
    else this.#stroke(thickness, style);
  }

  /**
   * Outlines are in staff spaces, so size is the length of one staff space in frame units: at size
   * 20, a width of 1.18 becomes 23.6. The save and restore keep this scale from the operations
   * that follow. A name without an outline draws nothing.
   */
  glyph(name: GlyphName, x: number, y: number, size: number, style: PaintStyle): void {
    const outline = this.#outlineOf(name);
    if (!outline) return;
    const context = this.#context;
    context.save();
    context.translate(x, y);
    context.scale(size, size);
    context.fillStyle = colorOf(style, this.#theme, this.#palette);
    context.fill(outline);
    context.restore();
  }

  path(points: readonly Point[], mode: ShapeMode, thickness: number, style: PaintStyle): void {
    const [first, ...others] = points;
    if (!first) return;
    this.#context.beginPath();
    this.#context.moveTo(first.x, first.y);
    for (const point of others) this.#context.lineTo(point.x, point.y);
    this.#finish(mode, thickness, style);
  }

  curve(
    start: Point,
    segments: readonly CurveSegment[],
    mode: ShapeMode,
    thickness: number,
    style: PaintStyle,
  ): void {
    if (segments.length === 0) return;
    this.#context.beginPath();
    this.#context.moveTo(start.x, start.y);
    for (const { control1, control2, to } of segments) {
      this.#context.bezierCurveTo(control1.x, control1.y, control2.x, control2.y, to.x, to.y);
    }
    this.#finish(mode, thickness, style);
  }

  text(
    text: string,
    x: number,
    y: number,
    { family, size, weight }: PaintFont,
    style: PaintStyle,
    orientation: TextOrientation = "horizontal",
    anchor: TextAnchor = "start",
  ): void {
    const context = this.#context;
    context.font = `${weight} ${size}px ${family}`;
    context.textBaseline = "alphabetic";
    context.textAlign = TEXT_ALIGN[anchor];
    context.fillStyle = colorOf(style, this.#theme, this.#palette);
    // The baseline goes below y by this much so that the middle of the letters falls on y: 7.2 for
    // size 20.
    const baseline = LETTER_MIDDLE * size;
    if (orientation === "horizontal") {
      context.fillText(text, x, y + baseline);
      return;
    }
    context.save();
    context.translate(x, y);
    // After this quarter turn to the left, the text's x axis points up the page and its y axis to
    // the right. The same baseline shift therefore centres the letters on x, and the anchor works
    // along the vertical.
    context.rotate(-Math.PI / 2);
    context.fillText(text, 0, baseline);
    context.restore();
  }

  /**
   * Parses an outline on its first use and then reuses it. A missing outline is not remembered, so
   * it is looked up again at the next call.
   */
  #outlineOf(name: GlyphName): Path2D | undefined {
    const known = this.#glyphs.get(name);
    if (known) return known;
    const outline = glyphOutline(name);
    if (!outline) return undefined;
    const path = this.#createPath(outline.d);
    this.#glyphs.set(name, path);
    return path;
  }

  /**
   * Stroked shapes stay open: the last point is not joined to the first unless the points
   * themselves lead back there.
   */
  #finish(mode: ShapeMode, thickness: number, style: PaintStyle): void {
    if (mode === "fill") {
      this.#context.closePath();
      this.#fill(style);
    } else {
      this.#stroke(thickness, style);
    }
  }

  #fill(style: PaintStyle): void {
    this.#context.fillStyle = colorOf(style, this.#theme, this.#palette);
    this.#context.fill();
  }

  /**
   * The width is in frame units and grows with the frame's scale: a thickness of 1 at scale 2
   * covers 2 device pixels.
   */
  #stroke(thickness: number, style: PaintStyle): void {
    this.#context.strokeStyle = colorOf(style, this.#theme, this.#palette);
    this.#context.lineWidth = thickness;
    this.#context.stroke();
  }
}
