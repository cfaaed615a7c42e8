import { type GlyphName, glyphOutline } from "./glyphs.ts";
import type { Painter, PaintFont, PaintStyle, PaintTransform, Rect } from "./painter.ts";
import type { CurveSegment, Point, ShapeMode, TextAnchor, TextOrientation } from "./primitives.ts";
import { escapeAttribute, escapeText, formatNumber as n } from "./svg-text.ts";
import { colorOf, type PaintTheme } from "./theme.ts";

interface SvgPainterOptions {
  readonly theme: PaintTheme;
  /** Track colours. */
  readonly palette?: readonly string[];
  /** Stands before every id. Drawings that share a page need different ones. */
  readonly idPrefix?: string;
}

/** Blanks that a drawing would otherwise drop or join. */
const SPACING = /^\s|\s$|\s\s/;

/** The middle of capitals and digits lies this much above that of small letters, which "middle" means here. */
const LETTER_SHIFT = "0.1em";

/**
 * Writes SVG markup. A browser's time goes with the number of elements, and a page of tablature has thousands of lines
 * and beams. Where shapes of one colour overlap, nobody sees which lies on top: so they need no order, and all that are
 * painted alike are one element. Colours must be opaque. Glyphs stay by themselves, and find their outlines in a style
 * sheet: each is read once, where a reference would have the browser build a copy for every glyph.
 */
export class SvgPainter implements Painter {
  readonly #theme: PaintTheme;
  readonly #palette: readonly string[];
  readonly #idPrefix: string;
  readonly #pieces: string[] = [];
  /** Outlines that are not yet written, by how they are painted, and the colour that they share. */
  readonly #outlines = new Map<string, string[]>();
  #color = "";
  /** As they are written: there are few, and every element asks. */
  readonly #colors = new Map<string, string>();
  readonly #glyphs = new Set<GlyphName>();
  #openGroups = 0;
  #clipCount = 0;

  constructor({ theme, palette = [], idPrefix = "" }: SvgPainterOptions) {
    this.#theme = theme;
    this.#palette = palette;
    this.#idPrefix = escapeAttribute(idPrefix);
  }

  begin(clip: Rect, { x, y, scale }: PaintTransform): void {
    const id = `${this.#idPrefix}c${this.#clipCount}`;
    this.#clipCount += 1;
    this.#openGroups += 1;
    this.#endOutlines();
    this.#pieces.push(
      `<g transform="scale(${n(scale)}) translate(${n(x)},${n(y)})">`,
      `<clipPath id="${id}"><rect ${box(clip.x, clip.y, clip.width, clip.height)}/></clipPath>`,
      `<g clip-path="url(#${id})">`,
    );
  }

  end(): void {
    if (this.#openGroups === 0) throw new Error("SvgPainter: end() without begin()");
    this.#openGroups -= 1;
    this.#endOutlines();
    this.#pieces.push("</g></g>");
  }

  line(x1: number, y1: number, x2: number, y2: number, thickness: number, style: PaintStyle): void {
    this.#outline(`M${n(x1)},${n(y1)} L${n(x2)},${n(y2)}`, "stroke", thickness, style);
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
    const paint = this.#paint(filled ? "fill" : "stroke", thickness, style);
    this.#add(`<rect ${box(x, y, width, height)} ${paint}/>`, style);
  }

  glyph(name: GlyphName, x: number, y: number, size: number, style: PaintStyle): void {
    const place = `transform="translate(${n(x)},${n(y)}) scale(${n(size)})"`;
    this.#glyphs.add(name);
    this.#add(`<path class="${name}" ${place} ${this.#paint("fill", 0, style)}/>`, style);
  }

  path(points: readonly Point[], mode: ShapeMode, thickness: number, style: PaintStyle): void {
    if (points.length === 0) return;
    const ordered = mode === "fill" && isClockwise(points) ? points.toReversed() : points;
    this.#outline(`M${ordered.map(pair).join(" L")}`, mode, thickness, style);
  }

  curve(
    start: Point,
    segments: readonly CurveSegment[],
    mode: ShapeMode,
    thickness: number,
    style: PaintStyle,
  ): void {
    if (segments.length === 0) return;
    const steps = segments.map((s) => ` C${pair(s.control1)} ${pair(s.control2)} ${pair(s.to)}`);
    const data = `M${pair(start)}${steps.join("")}${mode === "fill" ? " Z" : ""}`;
    this.#add(`<path d="${data}" ${this.#paint(mode, thickness, style)}/>`, style);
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
    const place =
      orientation === "vertical"
        ? `transform="translate(${n(x)},${n(y)}) rotate(-90)" x="0" y="0"`
        : `x="${n(x)}" y="${n(y)}"`;
    const font = `font-family="${escapeAttribute(family)}" font-size="${n(size)}" font-weight="${n(weight)}"`;
    const align = `text-anchor="${anchor}" dominant-baseline="middle" dy="${LETTER_SHIFT}"`;
    const space = SPACING.test(text) ? ' xml:space="preserve"' : "";
    const fill = this.#paint("fill", 0, style);
    this.#add(`<text ${place} ${font} ${fill} ${align}${space}>${escapeText(text)}</text>`, style);
  }

  /** The outlines of the glyphs so far, which the markup needs. They are the same in every drawing of a page. */
  defs(): string {
    if (this.#glyphs.size === 0) return "";
    const rules = [...this.#glyphs].map((name) => `.${name}{d:path("${glyphOutline(name)?.d ?? ""}")}`);
    return `<style>${rules.join("")}</style>`;
  }

  /** The markup so far. Throws while a frame is open. */
  body(): string {
    if (this.#openGroups > 0) throw new Error(`SvgPainter: groups still open: ${this.#openGroups}`);
    this.#endOutlines();
    return this.#pieces.join("");
  }

  #add(element: string, style: PaintStyle): void {
    this.#takeColor(style);
    this.#pieces.push(element);
  }

  /** Filled outlines must all run the same way round: where two that don't overlap is a hole. */
  #outline(data: string, mode: ShapeMode, thickness: number, style: PaintStyle): void {
    this.#takeColor(style);
    const paint = this.#paint(mode, thickness, style);
    const alike = this.#outlines.get(paint);
    if (alike) alike.push(data);
    else this.#outlines.set(paint, [data]);
  }

  /** What comes in another colour lies on top of all before it. */
  #takeColor(style: PaintStyle): void {
    const color = this.#colorOf(style);
    if (color !== this.#color) this.#endOutlines();
    this.#color = color;
  }

  #endOutlines(): void {
    for (const [paint, data] of this.#outlines) this.#pieces.push(`<path d="${data.join(" ")}" ${paint}/>`);
    this.#outlines.clear();
  }

  #paint(mode: ShapeMode, thickness: number, style: PaintStyle): string {
    const color = this.#colorOf(style);
    return mode === "fill"
      ? `fill="${color}"`
      : `fill="none" stroke="${color}" stroke-width="${n(thickness)}"`;
  }

  #colorOf(style: PaintStyle): string {
    const color = colorOf(style, this.#theme, this.#palette);
    const known = this.#colors.get(color) ?? escapeAttribute(color);
    this.#colors.set(color, known);
    return known;
  }
}

/** As seen on the page, where y grows downwards. */
function isClockwise(points: readonly Point[]): boolean {
  let area = 0;
  for (const [index, { x, y }] of points.entries()) {
    const next = points[(index + 1) % points.length]!;
    area += x * next.y - next.x * y;
  }
  return area > 0;
}

const pair = ({ x, y }: Point): string => `${n(x)},${n(y)}`;

const box = (x: number, y: number, width: number, height: number): string =>
  `x="${n(x)}" y="${n(y)}" width="${n(width)}" height="${n(height)}"`;
