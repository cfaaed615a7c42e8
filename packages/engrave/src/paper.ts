import type { SongModel } from "@quavrelle/model";
import { engrave } from "./engrave.ts";
import { DEFAULT_ENGRAVE_METRICS, type EngraveMetrics } from "./metrics.ts";
import { defaultEngraveOptions, type EngraveOptions, tabsVisibleTracks } from "./options.ts";

/** What the user chooses for the paper. */
export interface PaperChoice {
  readonly paper: keyof typeof PAPER_SIZES;
  readonly landscape: boolean;
  readonly scale: number;
  readonly tracks: "all" | readonly number[];
  readonly includeHeader: boolean;
}

/** The size that is printed unless the user chooses another. Who chooses a larger one wants large staves, not few pages. */
export const USUAL_PRINT_SCALE = 0.9;

/** The options for pages of paper. The metrics should have the widths of the font that is printed. */
export function printEngraveOptions(
  song: SongModel,
  { paper, landscape, scale, tracks, includeHeader }: PaperChoice,
  metrics: EngraveMetrics = DEFAULT_ENGRAVE_METRICS,
): EngraveOptions {
  const { width, height } = printContentBox(paper, landscape);
  return defaultEngraveOptions({
    layoutMode: "print",
    width,
    pageHeight: height,
    scale,
    keepsScale: scale > USUAL_PRINT_SCALE,
    visibleTracks: tabsVisibleTracks(song, tracks),
    includeScoreHeaderText: includeHeader,
    metrics,
  });
}

/**
 * How high a staff of five lines gets on paper, in millimetres: many staves on a low page shrink until all of them fit.
 * Null without a staff.
 */
export function printedStaffHeight(song: SongModel, choice: PaperChoice): number | null {
  const options = printEngraveOptions(song, choice);
  const line = engrave(song, options).document.systems[0]?.staves[0]?.lineThickness;
  return line === undefined ? null : (4 * line) / options.metrics.staffLineThickness / PIXELS_PER_MILLIMETRE;
}

/**
 * What the margins leave of the paper, in whole pixels. It holds to the pixel: a drawing one pixel taller
 * would print every page on two.
 */
export function printContentBox(
  paper: PaperChoice["paper"],
  landscape: boolean,
): { width: number; height: number } {
  const { width, height } = PAPER_SIZES[paper];
  const [across, down] = landscape ? [height, width] : [width, height];
  return {
    width: Math.floor(across / POINTS_PER_PIXEL - 2 * marginPx(SIDE_MARGIN)),
    height: Math.floor(down / POINTS_PER_PIXEL - 2 * marginPx(TOP_MARGIN)),
  };
}

const marginPx = (millimetres: number): number => Math.floor(millimetres * PIXELS_PER_MILLIMETRE);

/** The margins that the pages are printed with, in millimetres. */
const SIDE_MARGIN = 12;
const TOP_MARGIN = 15;

const POINTS_PER_PIXEL = 0.75;
const PIXELS_PER_MILLIMETRE = 96 / 25.4;

/** Portrait sizes in points. */
const PAPER_SIZES = {
  a4: { width: 595.92, height: 842.88 },
  letter: { width: 612, height: 792 },
} as const;
