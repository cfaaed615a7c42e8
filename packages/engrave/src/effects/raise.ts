import type { BandHeights } from "../types/bands.ts";

/** The heights with one band at least so high; the same list when it already is. */
export function raise(heights: BandHeights, band: number, height: number): BandHeights {
  return height > heights[band]! ? heights.with(band, height) : heights;
}
