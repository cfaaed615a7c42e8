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
 * Writes SVG markup. Lines that follow each other with the same stroke are one element: a page of tablature has
 * thousands, and a browser's time goes with the number of elements. So glyphs are outlines of their own, too.
 */
export class SvgPainter implements Painter {
  readonly #theme: PaintTheme;
  readonly #palette: readonly string[];
  readonly #idPrefix: string;
  readonly #pieces: string[] = [];
  /** Lines not yet written, and the stroke that they share. */
  #lines: string[] = [];
  #lineStroke = "";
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
    this.#add(
      `<g transform="scale(${n(scale)}) translate(${n(x)},${n(y)})">`,
      `<clipPath id="${id}"><rect ${box(clip.x, clip.y, clip.width, clip.height)}/></clipPath>`,
      `<g clip-path="url(#${id})">`,
    );
  }

  end(): void {
    if (this.#openGroups === 0) throw new Error("SvgPainter: end() without begin()");
    this.#openGroups -= 1;
    this.#add("</g></g>");
  }

  line(x1: number, y1: number, x2: number, y2: number, thickness: number, style: PaintStyle): void {
    const stroke = this.#stroke(thickness, style);
    if (stroke !== this.#lineStroke) this.#endLines();
    this.#lineStroke = stroke;
    this.#lines.push(`M${n(x1)},${n(y1)} L${n(x2)},${n(y2)}`);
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
    const paint = filled ? this.#fill(style) : `fill="none" ${this.#stroke(thickness, style)}`;
    this.#add(`<rect ${box(x, y, width, height)} ${paint}/>`);
  }

  glyph(name: GlyphName, x: number, y: number, size: number, style: PaintStyle): void {
    const place = `transform="translate(${n(x)},${n(y)}) scale(${n(size)})"`;
    this.#add(`<path d="${glyphOutline(name)?.d ?? ""}" ${place} ${this.#fill(style)}/>`);
  }

  path(points: readonly Point[], mode: ShapeMode, thickness: number, style: PaintStyle): void {
    if (points.length === 0) return;
    this.#shape(`M${points.map(pair).join(" L")}`, mode, thickness, style);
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
    this.#shape(`M${pair(start)}${steps.join("")}`, mode, thickness, style);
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
    this.#add(`<text ${place} ${font} ${this.#fill(style)} ${align}${space}>${escapeText(text)}</text>`);
  }

  /** The markup so far. Throws while a frame is open. */
  body(): string {
    if (this.#openGroups > 0) throw new Error(`SvgPainter: groups still open: ${this.#openGroups}`);
    this.#endLines();
    return this.#pieces.join("");
  }

  #add(...pieces: readonly string[]): void {
    this.#endLines();
    this.#pieces.push(...pieces);
  }

  #endLines(): void {
    if (this.#lines.length === 0) return;
    this.#pieces.push(`<path d="${this.#lines.join(" ")}" fill="none" ${this.#lineStroke}/>`);
    this.#lines = [];
  }

  #shape(data: string, mode: ShapeMode, thickness: number, style: PaintStyle): void {
    this.#add(
      mode === "fill"
        ? `<path d="${data} Z" ${this.#fill(style)}/>`
        : `<path d="${data}" fill="none" ${this.#stroke(thickness, style)}/>`,
    );
  }

  #fill(style: PaintStyle): string {
    return `fill="${this.#color(style)}"`;
  }

  #stroke(thickness: number, style: PaintStyle): string {
    return `stroke="${this.#color(style)}" stroke-width="${n(thickness)}"`;
  }

  #color(style: PaintStyle): string {
    return escapeAttribute(colorOf(style, this.#theme, this.#palette));
  }
}

const pair = ({ x, y }: Point): string => `${n(x)},${n(y)}`;

const box = (x: number, y: number, width: number, height: number): string =>
  `x="${n(x)}" y="${n(y)}" width="${n(width)}" height="${n(height)}"`;
