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

/** Where the next system may stand, in staff spaces of the document. */
interface PageCursor {
  readonly page: number;
  readonly top: number;
  readonly isPageEmpty: boolean;
}

export interface SystemPlacement {
  readonly page: number;
  /** A system taller than a page runs on. */
  readonly lastPage: number;
  readonly top: number;
}

/** A page with its own primitives, the footer, which count from the page's top. */
export interface EmittedPage extends Omit<EngravedPage, "begin" | "end"> {
  readonly primitives: readonly Primitive[];
}

const TOLERANCE = 1e-6;

/**
 * Undefined unless the score is laid out for printing, which needs a page height. There are at most as many pages
 * as systems, unless one is taller than a page.
 */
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

const contentTop = (geometry: PageGeometry, page: number) => page * geometry.height + geometry.margin;

const contentBottom = (geometry: PageGeometry, page: number) =>
  (page + 1) * geometry.height - geometry.margin - geometry.footerHeight;

/** The first system always starts on the first page, below the header. */
export const firstCursor = (geometry: PageGeometry, headerHeight: number): PageCursor => ({
  page: 0,
  top: contentTop(geometry, 0) + headerHeight,
  isPageEmpty: true,
});

/** Puts a system where the cursor stands, or on the next page when this one has no room left. */
export function placeSystem(
  geometry: PageGeometry,
  cursor: PageCursor,
  height: number,
): { readonly placement: SystemPlacement; readonly next: PageCursor } {
  const fits = cursor.isPageEmpty || cursor.top + height <= contentBottom(geometry, cursor.page) + TOLERANCE;
  const page = fits ? cursor.page : cursor.page + 1;
  const top = fits ? cursor.top : contentTop(geometry, page);
  const lastPage = Math.max(page, Math.ceil((top + height - TOLERANCE) / geometry.height) - 1);
  const next =
    lastPage === page
      ? { page, top: top + height + geometry.systemGap, isPageEmpty: false }
      : { page: lastPage + 1, top: contentTop(geometry, lastPage + 1), isPageEmpty: true };
  return { placement: { page, lastPage, top }, next };
}

/** The printed pages with their footers. */
export function emitPages(
  song: SongModel,
  options: EngraveOptions,
  { pageHeight, geometry }: PrintSetup,
  placements: readonly SystemPlacement[],
  maxWidth: number,
): readonly EmittedPage[] {
  const { metrics, width } = options;
  const pxPerSpace = pixelsPerSpace(options);
  const margin = geometry.margin * pxPerSpace;
  const count = placements.reduce((pages, { lastPage }) => Math.max(pages, lastPage + 1), 0);
  return Array.from({ length: count }, (_, index) => {
    const touches = ({ page, lastPage }: SystemPlacement) => page <= index && index <= lastPage;
    return {
      index,
      y: index * pageHeight,
      height: pageHeight,
      firstSystem: Math.max(0, placements.findIndex(touches)),
      systemCount: placements.filter(touches).length,
      primitives: emitPageFooter({
        layout: measurePageFooter(song, metrics, maxWidth, index + 1, count),
        left: margin,
        right: width - margin,
        top: pageHeight - margin - geometry.footerHeight * pxPerSpace,
        bandHeight: geometry.footerHeight,
        metrics,
        pxPerSpace,
      }),
    };
  });
}
