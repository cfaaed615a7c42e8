import type {
  ImageRenderResult,
  PrintOptions,
  PrintRenderResult,
  ScoreImageOptions,
} from "@quavrelle/bridge";
import {
  defaultEngraveOptions,
  type EngraveOptions,
  engrave,
  printEngraveOptions,
  tabsVisibleTracks,
} from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import {
  DEFAULT_PAINT_THEME,
  type PaintTheme,
  renderContinuousSvg,
  renderDocumentSvg,
} from "@quavrelle/paint";
import { printMetrics, TEXT_FAMILY } from "./fonts.ts";

/** Places the song as pages, one drawing for each sheet of paper. */
export function renderTabsPrint(root: Element, song: SongModel, options: PrintOptions): PrintRenderResult {
  const { document } = engrave(song, printEngraveOptions(song, options, printMetrics()));
  const drawings = renderDocumentSvg(document, { theme: printPaintTheme });
  drawings.forEach((svg, index) => {
    appendDrawing(root, "print-page", svg, index);
  });
  return {
    partials: drawings.length,
    pages: drawings.length,
    printsEngraveFooter: songPrintsEngraveFooter(song),
  };
}

/** Whether the song brings a visible footer, which then stands in the place of the program's page numbers. */
export const songPrintsEngraveFooter = ({ pageTexts }: SongModel): boolean =>
  pageTexts?.some(({ slot, hidden, template }) => slot === "footer" && !hidden && template.trim() !== "") ??
  false;

/** Places some bars of the song as one drawing of fixed width. */
export function renderTabsImage(
  root: Element,
  song: SongModel,
  options: ScoreImageOptions,
): ImageRenderResult {
  const { document } = engrave(song, imageEngraveOptions(song, options));
  const svg = renderContinuousSvg(document, { theme: printPaintTheme });
  appendDrawing(root, "image-surface", svg, 0).style.width = `${options.widthPx}px`;
  return { partials: document.systems.length, ...measureContent(root) };
}

function imageEngraveOptions(song: SongModel, options: ScoreImageOptions): EngraveOptions {
  const barRange = imageBarRange(song, options.startBar, options.barCount);
  return defaultEngraveOptions({
    width: options.widthPx,
    scale: options.scale,
    visibleTracks: tabsVisibleTracks(song, options.tracks),
    ...(barRange && { barRange }),
    metrics: printMetrics(),
  });
}

/** The wanted bars as indexes, cut to those that the song has; undefined for a song without bars. */
export function imageBarRange(
  { masterBars }: Pick<SongModel, "masterBars">,
  startBar: number,
  barCount: number,
): EngraveOptions["barRange"] {
  const lastBar = masterBars.length - 1;
  if (lastBar < 0) return undefined;
  const firstBar = Math.min(Math.max(0, Number.isFinite(startBar) ? Math.floor(startBar) - 1 : 0), lastBar);
  const count = Number.isFinite(barCount) ? Math.max(1, Math.floor(barCount)) : 1;
  return { firstBar, lastBar: Math.min(firstBar + count - 1, lastBar) };
}

/** The size of everything placed in the root; nothing without it. */
export const measureContent = (root: Element | null): { width: number; height: number } => ({
  width: Math.ceil(root?.scrollWidth ?? 0),
  height: Math.ceil(root?.scrollHeight ?? 0),
});

/** Appends a block that holds one drawing. */
function appendDrawing(parent: Element, className: string, svg: string, index: number): HTMLElement {
  const block = document.createElement("div");
  block.className = className;
  block.append(parsePageSvg(svg, index));
  parent.append(block);
  return block;
}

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

const SVG_NAMESPACE = "http://www.w3.org/2000/svg";

const printPaintTheme: PaintTheme = {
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
