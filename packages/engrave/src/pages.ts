import type { SongModel } from "@quavrelle/model";
import { type EngravedPage, inPlace, type Primitive } from "@quavrelle/paint";
import { text, textWidth } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";
import type { PageLine } from "./page-texts.ts";
import { alignedX, linesHeight, pageLines, pageTextsOf } from "./page-texts.ts";
import type { StaffFit } from "./types/aligned.ts";

/**
 * Puts systems on pages, none of which may be taller than a page. The first page begins with the header: a system
 * that finds no room below it starts on the second.
 */
export function placeSystems(
  geometry: PageGeometry,
  headerHeight: number,
  heights: readonly SystemHeights[],
): readonly SystemPlacement[] {
  const placements: SystemPlacement[] = [];
  for (let page = 0; placements.length < heights.length; page += 1) {
    const header = page === 0 ? headerHeight : 0;
    const top = page * geometry.height + geometry.margin + header;
    const rest = heights.slice(placements.length);
    placements.push(...fillPage(rest, page, top, roomOf(geometry) - header, geometry.systemGap));
  }
  return placements;
}

/**
 * Stacks the first systems that fit into the room below a top. Where one more fits by it, their staves move together,
 * and then the systems. What is left of the page widens the gaps, those between the staves when a system has the
 * page for itself; on the last page only where it is nearly full.
 */
function fillPage(
  heights: readonly SystemHeights[],
  page: number,
  top: number,
  room: number,
  systemGap: number,
): SystemPlacement[] {
  let usual = 0;
  let least = 0;
  let count = 0;
  for (const height of heights) {
    if (least + height.least + count * LEAST_GAP * systemGap > room + TOLERANCE) break;
    least += height.least;
    usual += height.usual;
    count += 1;
  }
  const gaps = count - 1;
  const missing = usual + gaps * systemGap - room;
  const squeeze = missing > 0 && usual > least ? Math.min(1, missing / (usual - least)) : 0;
  const isLast = count === heights.length;
  const widened = (usually: number, filling: number, widest: number) =>
    isLast && filling > widest ? usually : Math.min(filling, widest);
  const fillingGap = (room - usual + squeeze * (usual - least)) / gaps;
  const gap = widened(systemGap, fillingGap, WIDEST_GAP * systemGap);
  const spread = count === 1 ? widened(0, Math.max(0, -missing), WIDEST_SPREAD * usual) : 0;
  let cursor = top;
  return heights.slice(0, count).map((height) => {
    const placement = { page, top: cursor, squeeze, spread };
    cursor += height.usual - squeeze * (height.usual - height.least) + gap;
    return placement;
  });
}

/** The height that a page has for music. */
const roomOf = ({ height, margin, footerHeight }: PageGeometry): number => height - 2 * margin - footerHeight;

/** The part of its size at which the tallest system fits on a page; 1 when all do. */
export function pageShare(geometry: PageGeometry, heights: readonly SystemHeights[]): number {
  const tallest = Math.max(0, ...heights.map(({ least }) => least));
  const room = roomOf(geometry);
  if (tallest <= room + TOLERANCE) return 1;
  // Margins and footer shrink as well, but never leave less than nothing.
  return (geometry.height / (geometry.height - room + tallest)) * 0.999;
}

const TOLERANCE = 1e-6;

/** The least and the widest gap between the systems of a full page, in usual gaps. */
const LEAST_GAP = 0.4;
const WIDEST_GAP = 3;

/** How much the staves of a system that has a page for itself may spread, as a part of its height. */
const WIDEST_SPREAD = 0.3;

/** Staff spaces. */
export interface PageGeometry {
  readonly height: number;
  readonly margin: number;
  readonly footerHeight: number;
  readonly systemGap: number;
}

/** Of a system with its staves at their usual distances, and as close as their ink allows. Staff spaces. */
export interface SystemHeights {
  readonly usual: number;
  readonly least: number;
}

export interface SystemPlacement extends StaffFit {
  readonly page: number;
  /** In staff spaces of the document. */
  readonly top: number;
}

/** Undefined unless the score is laid out for printing, which needs a page height. */
export function printSetupOf(
  song: SongModel,
  options: EngraveOptions,
  systemCount: number,
  maxWidth: number,
): PrintSetup | undefined {
  if (options.layoutMode !== "print") return undefined;
  const { pageHeight, metrics } = options;
  if (pageHeight === undefined || !Number.isFinite(pageHeight) || pageHeight <= 0) {
    throw new Error(`engrave: the layout mode "print" needs a positive pageHeight, not ${pageHeight}`);
  }
  const geometry = {
    height: pageHeight / pixelsPerSpace(options),
    margin: metrics.pageMargin,
    footerHeight: pageFooterHeight(song, metrics, maxWidth, systemCount),
    systemGap: metrics.systemGap,
  };
  return { pageHeight, geometry };
}

export interface PrintSetup {
  /** Pixels. */
  readonly pageHeight: number;
  readonly geometry: PageGeometry;
}

/** The printed pages with their footers, the first one with the header. */
export function emitPages(
  song: SongModel,
  options: EngraveOptions,
  { pageHeight, geometry }: PrintSetup,
  placements: readonly SystemPlacement[],
  maxWidth: number,
  header: readonly Primitive[],
): readonly EngravedPage[] {
  const { metrics, width } = options;
  const pxPerSpace = pixelsPerSpace(options);
  const margin = geometry.margin * pxPerSpace;
  const count = (placements.at(-1)?.page ?? -1) + 1;
  return Array.from({ length: count }, (_, index) => {
    const footer = emitPageFooter({
      layout: measurePageFooter(song, metrics, maxWidth, index + 1, count),
      left: margin,
      right: width - margin,
      top: pageHeight - margin - geometry.footerHeight * pxPerSpace,
      bandHeight: geometry.footerHeight,
      metrics,
      pxPerSpace,
    });
    return {
      index,
      y: index * pageHeight,
      height: pageHeight,
      firstSystem: Math.max(
        0,
        placements.findIndex(({ page }) => page === index),
      ),
      systemCount: placements.filter(({ page }) => page === index).length,
      segments: [inPlace(index === 0 ? [...header, ...footer] : footer)],
    };
  });
}

function emitPageFooter(request: FooterRequest): readonly Primitive[] {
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

/** The footer of a page, counted from 1. After the first page only the page number is printed. */
function measurePageFooter(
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

/** What stands at the foot of a printed page. Staff spaces. */
interface FooterLayout {
  readonly lines: readonly PageLine[];
  readonly height: number;
}

/** The room that every page keeps for its footer. */
function pageFooterHeight(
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
