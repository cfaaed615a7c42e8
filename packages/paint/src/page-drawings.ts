/*
 * Renders an engraved document to SVG text, either page by page or as one continuous sheet. Both
 * ways create an SvgPainter, paint into it, and wrap what it collected in a root element. Pages
 * are painted here, from their own segments and the systems they name, while the continuous sheet
 * leaves the choice of systems to paintDocument and so has no page headers or footers.
 */
import type { PaintableDocument } from "./document.ts";
import { paintDocument } from "./paint-document.ts";
import { type Painter, paintPrimitive } from "./painter.ts";
import { type PrimitiveSegment, placedPrimitives } from "./segments.ts";
import { SvgPainter } from "./svg-painter.ts";
import { formatNumber } from "./svg-text.ts";
import { DEFAULT_PAINT_THEME, type PaintTheme } from "./theme.ts";

/** A drawing for every printed page, in order. */
export function renderDocumentSvg(
  document: PaintableDocument,
  { theme = DEFAULT_PAINT_THEME }: Pick<DrawingOptions, "theme"> = {},
): readonly string[] {
  // Leaves the id prefix to its default, so the pages get p0, p1 and so on. A document without
  // pages gives an empty list.
  return document.pages.map((_, index) => renderPageSvg(document, index, { theme }));
}

/** One printed page as a drawing that stands alone. */
export function renderPageSvg(
  document: PaintableDocument,
  pageIndex: number,
  { theme = DEFAULT_PAINT_THEME, idPrefix = `p${pageIndex}` }: DrawingOptions = {},
): string {
  const page = document.pages[pageIndex];
  if (!page) {
    throw new RangeError(`renderPageSvg: there is no page ${pageIndex} among ${document.pages.length}`);
  }
  // The default prefix depends on the page index alone. Drawings of two documents shown together
  // would share p0, so their caller must pass prefixes.
  const painter = new SvgPainter({ theme, palette: document.palette, idPrefix });
  paintPage(document, painter, pageIndex, theme);
  return drawing(painter, document.documentSize.width, page.height);
}

/** Paints one printed page: what belongs to the page itself, then its systems. */
function paintPage(
  document: PaintableDocument,
  painter: Painter,
  pageIndex: number,
  theme: PaintTheme,
): void {
  const page = document.pages[pageIndex];
  if (!page) {
    throw new RangeError(`paintPage: there is no page ${pageIndex} among ${document.pages.length}`);
  }
  const { width } = document.documentSize;

  const paintShifted = (down: number, segments: readonly PrimitiveSegment[]) => {
    // The frame moves down, so the clip moves up by as much to stay on the page: for a shift of
    // 130 it starts at −130. Writing 0 - down gives 0 for no shift, where -down would give −0.
    painter.begin({ x: 0, y: 0 - down, width, height: page.height }, { x: 0, y: down, scale: 1 });
    for (const primitive of placedPrimitives(segments)) paintPrimitive(painter, primitive, theme);
    painter.end();
  };

  // Comes first, so the systems are painted over the page's own segments.
  paintShifted(0, page.segments);
  for (let index = page.firstSystem; index < page.firstSystem + page.systemCount; index += 1) {
    const system = document.systems[index];
    if (!system) {
      throw new RangeError(
        `paintPage: page ${pageIndex} names system ${index} of ${document.systems.length}`,
      );
    }
    // Turns the document position into one on the page: an origin at 1130 on a page that starts at
    // 1000 is shifted by 130. The result may be negative for a system that began on the page
    // before; the clip cuts off what lies outside.
    paintShifted(system.originY - page.y, system.segments);
  }
}

/** The whole document as one drawing, without regard to pages. */
export function renderContinuousSvg(
  document: PaintableDocument,
  { theme = DEFAULT_PAINT_THEME, idPrefix = "c" }: DrawingOptions = {},
): string {
  const { width, height } = document.documentSize;
  const painter = new SvgPainter({ theme, palette: document.palette, idPrefix });
  // Covers the whole document at its own size, so no system within its height is skipped.
  const target = { clip: { x: 0, y: 0, width, height }, transform: { x: 0, y: 0, scale: 1 } };
  paintDocument(document, painter, target, theme);
  return drawing(painter, width, height);
}

interface DrawingOptions {
  readonly theme?: PaintTheme;
  /** Stands before every id in the drawing. By default drawings of different pages don't collide. */
  readonly idPrefix?: string;
}

/**
 * Call this after painting, since it reads what the painter holds at that moment. The viewBox
 * equals the size, which makes one drawing unit one document pixel.
 */
function drawing(painter: SvgPainter, width: number, height: number): string {
  const [w, h] = [formatNumber(width), formatNumber(height)];
  const root = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">`;
  return `${root}${painter.defs()}${painter.body()}</svg>`;
}
