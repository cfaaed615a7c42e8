import { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "@quavrelle/engrave";
import { DEFAULT_PAINT_THEME, type PaintTheme } from "@quavrelle/paint";
import { advanceRatiosFrom, canvasAdvance } from "./text-advances.ts";

const TEXT_FAMILY = "Arial, Helvetica, sans-serif";

export const printPaintTheme: PaintTheme = {
  ...DEFAULT_PAINT_THEME,
  colors: {
    main: "#000000",
    secondary: "#333333",
    staffLine: "#000000",
    barSeparator: "#000000",
    barNumber: "#555555",
    scoreInfo: "#000000",
  },
  textFamily: TEXT_FAMILY,
};

const MEASURED_SIZE = 100;

/** The engraver's metrics with the widths of the font that is printed. The page's fonts must be loaded. */
export const printMetrics = (): EngraveMetrics => ({
  ...DEFAULT_ENGRAVE_METRICS,
  textAdvanceRatios: advanceRatiosFrom(canvasAdvance(TEXT_FAMILY, MEASURED_SIZE), MEASURED_SIZE),
});

const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

/** The drawing as an element. Throws when the text is no drawing; `index` is the page that the error names. */
export function parsePageSvg(text: string, index: number): Element {
  const parsed = new DOMParser().parseFromString(text, "image/svg+xml");
  const error = parsed.querySelector("parsererror");
  if (error) {
    throw new Error(`page ${index} is not well-formed SVG: ${error.textContent || "unknown"}`);
  }
  const root = parsed.documentElement;
  if (root.namespaceURI !== SVG_NAMESPACE || root.localName !== "svg") {
    throw new Error(`page ${index} is not an <svg> root: <${root.localName}>`);
  }
  return root;
}

/** Appends a block that holds one drawing. */
export function appendDrawing(parent: Element, className: string, svg: string, index: number): HTMLElement {
  const block = document.createElement("div");
  block.className = className;
  block.append(parsePageSvg(svg, index));
  parent.append(block);
  return block;
}
