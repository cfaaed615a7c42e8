/*
 * Engraves a song for paper and puts one block for each sheet into the root. `printEngraveOptions`
 * turns the paper and the user's choices into pixels and settings, `engrave` lays the song out,
 * and the drawings are then parsed and appended in order. Text widths are measured on the way, so
 * the page's fonts must be loaded before.
 */
import type { PrintOptions, PrintRenderResult } from "@quavrelle/bridge";
import { defaultEngraveOptions, type EngraveOptions, engrave, tabsVisibleTracks } from "@quavrelle/engrave";
import type { SongModel } from "@quavrelle/model";
import { renderDocumentSvg } from "@quavrelle/paint";
import { appendDrawing, printMetrics, printPaintTheme } from "./drawings.ts";
import { printContentBox } from "./paper.ts";

export function printEngraveOptions(song: SongModel, options: PrintOptions): EngraveOptions {
  // Upright A4 is 704 wide: 595.92 points are 794.56 pixels, less two margins of 45, rounded down.
  const box = printContentBox(options.paper, options.landscape);
  return defaultEngraveOptions({
    layoutMode: "print",
    width: box.width,
    pageHeight: box.height,
    scale: options.scale,
    visibleTracks: tabsVisibleTracks(song, options.tracks),
    includeScoreHeaderText: options.includeHeader,
    metrics: printMetrics(),
  });
}

/** Whether the song brings a visible footer, which then stands in the place of the program's page numbers. */
export const songPrintsEngraveFooter = ({ pageTexts }: SongModel): boolean =>
  pageTexts?.some(({ slot, hidden, template }) => slot === "footer" && !hidden && template.trim() !== "") ??
  false;

/** Places the song as pages, one drawing for each sheet of paper. */
export function renderTabsPrint(root: Element, song: SongModel, options: PrintOptions): PrintRenderResult {
  const { document } = engrave(song, printEngraveOptions(song, options));
  const drawings = renderDocumentSvg(document, { theme: printPaintTheme });
  // The index counts from 0 and only serves the error of a drawing that doesn't parse.
  drawings.forEach((svg, index) => {
    appendDrawing(root, "print-page", svg, index);
  });
  return {
    partials: drawings.length,
    pages: drawings.length,
    printsEngraveFooter: songPrintsEngraveFooter(song),
  };
}
