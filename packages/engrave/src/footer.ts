import type { SongModel } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { text } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { alignedX, linesHeight, type PageLine, pageLines, pageTextsOf } from "./page-texts.ts";
import { textWidth } from "./text.ts";

/** What stands at the foot of a printed page. Staff spaces. */
interface FooterLayout {
  readonly lines: readonly PageLine[];
  readonly height: number;
}

/** The footer of a page, counted from 1. After the first page only the page number is printed. */
export function measurePageFooter(
  song: SongModel,
  metrics: EngraveMetrics,
  maxWidth: number,
  pageNumber: number,
  pageCount: number,
): FooterLayout {
  const values = { PAGE: String(pageNumber), PAGES: String(pageCount) };
  const lines = pageTextsOf(song, "footer")
    .filter(({ element }) => pageNumber === 1 || element === "pageNumber")
    .flatMap((pageText) => pageLines(pageText, song, metrics.scoreInfoSize, maxWidth, metrics, values));
  const height = lines.length > 0 ? metrics.pageFooterGap + linesHeight(lines, metrics.scoreInfoLineGap) : 0;
  return { lines, height };
}

/** The room that every page keeps for its footer. */
export function pageFooterHeight(
  song: SongModel,
  metrics: EngraveMetrics,
  maxWidth: number,
  pageCount: number,
): number {
  const last = Math.max(1, pageCount);
  return Math.max(
    measurePageFooter(song, metrics, maxWidth, 1, last).height,
    measurePageFooter(song, metrics, maxWidth, last, last).height,
  );
}

interface FooterRequest {
  readonly layout: FooterLayout;
  /** Pixels of the page. */
  readonly left: number;
  readonly right: number;
  readonly top: number;
  /** The room kept for footers, in staff spaces; the lines end at its bottom. */
  readonly bandHeight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

export function emitPageFooter(request: FooterRequest): readonly Primitive[] {
  const { layout, left, right, top, bandHeight, metrics, pxPerSpace } = request;
  const spare = Math.max(0, bandHeight - layout.height);
  let y = top + (metrics.pageFooterGap + spare) * pxPerSpace;
  return layout.lines.map((line) => {
    const size = line.size * pxPerSpace;
    const width = textWidth(line.text, size, metrics.textAdvanceRatios);
    const center = y + size / 2;
    y += size + metrics.scoreInfoLineGap * pxPerSpace;
    return text(line.text, alignedX(line.align, width, left, right), center, size, "start", "scoreInfo");
  });
}
