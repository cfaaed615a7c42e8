import type { SongModel } from "@quavrelle/model";
import type { EngravedPage, Primitive } from "@quavrelle/paint";
import { emitPageFooter, measurePageFooter, pageFooterHeight } from "./footer.ts";
import { type EngraveOptions, pixelsPerSpace } from "./options.ts";

/** Staff spaces. */
export interface PageGeometry {
  readonly height: number;
  readonly margin: number;
  readonly footerHeight: number;
  readonly systemGap: number;
}

export interface PrintSetup {
  /** Pixels. */
  readonly pageHeight: number;
  readonly geometry: PageGeometry;
}

/** Of a system with its staves at their usual distances, and as close as their ink allows. Staff spaces. */
export interface SystemHeights {
  readonly usual: number;
  readonly least: number;
}

export interface SystemPlacement {
  readonly page: number;
  /** In staff spaces of the document. */
  readonly top: number;
  /** How close its staves stand: 0 is as usual, 1 as close as their ink allows. */
  readonly squeeze: number;
}

/** A page with its own primitives, header and footer, which count from the page's top. */
export interface EmittedPage extends Omit<EngravedPage, "begin" | "end"> {
  readonly primitives: readonly Primitive[];
}

const TOLERANCE = 1e-6;

/** The least and the widest gap between the systems of a full page, in usual gaps. */
const LEAST_GAP = 0.4;
const WIDEST_GAP = 3;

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
    throw new Error(
      `engrave: layoutMode: 'print' には正の pageHeight(px)が要る(受け取った値: ${pageHeight})`,
    );
  }
  const geometry = {
    height: pageHeight / pixelsPerSpace(options),
    margin: metrics.pageMargin,
    footerHeight: pageFooterHeight(song, metrics, maxWidth, systemCount),
    systemGap: metrics.systemGap,
  };
  return { pageHeight, geometry };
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

/**
 * Stacks the first systems that fit into the room below a top. Where one more fits by it, their staves move together,
 * and then the systems. What is left of the page widens the gaps; on the last page only where it is nearly full.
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
  const fillingGap = (room - usual + squeeze * (usual - least)) / gaps;
  const widestGap = WIDEST_GAP * systemGap;
  const isLast = count === heights.length;
  const gap = isLast && fillingGap > widestGap ? systemGap : Math.min(fillingGap, widestGap);
  let cursor = top;
  return heights.slice(0, count).map((height) => {
    const placement = { page, top: cursor, squeeze };
    cursor += height.usual - squeeze * (height.usual - height.least) + gap;
    return placement;
  });
}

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

/** The printed pages with their footers, the first one with the header. */
export function emitPages(
  song: SongModel,
  options: EngraveOptions,
  { pageHeight, geometry }: PrintSetup,
  placements: readonly SystemPlacement[],
  maxWidth: number,
  header: readonly Primitive[],
): readonly EmittedPage[] {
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
      primitives: index === 0 ? [...header, ...footer] : footer,
    };
  });
}
