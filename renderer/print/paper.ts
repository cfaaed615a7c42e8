import type { PdfPreferences } from "@quavrelle/bridge";

/** Portrait sizes in points. */
const PAPER_SIZES = {
  a4: { width: 595.92, height: 842.88 },
  letter: { width: 612, height: 792 },
} as const satisfies Record<PdfPreferences["paper"], object>;

const POINTS_PER_PIXEL = 0.75;
const PIXELS_PER_MILLIMETRE = 96 / 25.4;

/** The margins that the pages are printed with, in millimetres. */
const SIDE_MARGIN = 12;
const TOP_MARGIN = 15;

const marginPx = (millimetres: number): number => Math.floor(millimetres * PIXELS_PER_MILLIMETRE);

/**
 * What the margins leave of the paper, in whole pixels. It holds to the pixel: a drawing one pixel taller
 * would print every page on two.
 */
export function printContentBox(
  paper: PdfPreferences["paper"],
  landscape: boolean,
): { width: number; height: number } {
  const { width, height } = PAPER_SIZES[paper];
  const [across, down] = landscape ? [height, width] : [width, height];
  return {
    width: Math.floor(across / POINTS_PER_PIXEL - 2 * marginPx(SIDE_MARGIN)),
    height: Math.floor(down / POINTS_PER_PIXEL - 2 * marginPx(TOP_MARGIN)),
  };
}
