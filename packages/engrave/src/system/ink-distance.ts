import type { BandHeights, BandUsage, PackedBands } from "../types/bands.ts";
import type { PackedStaff } from "./pack-staves.ts";

/**
 * Between the ink of two staves, and between their lines where there is none. Staves of different instruments keep
 * further apart, so that nobody reads the stems of one as those of the other.
 */
const GAPS = { sameTrack: { ink: 0.8, lines: 2.4 }, otherTrack: { ink: 1.2, lines: 3 } };

const isUsed = (usage: BandUsage, band: number, position: number): boolean =>
  ((usage[band]![position >>> 5]! >>> (position & 31)) & 1) === 1;

/** How far the bands of one side reach out in one bar, each from where it stands in the whole system. */
function reachIn(
  position: number,
  heights: BandHeights,
  usage: BandUsage,
  { offsets }: PackedBands,
  own: BandHeights,
): number {
  let reach = 0;
  for (const [band, height] of heights.entries()) {
    if (height <= 0 || !isUsed(usage, band, position)) continue;
    // What reaches into the bar from another one is as high as it is there.
    reach = Math.max(reach, offsets[band]! + Math.min(height, own[band] || height));
  }
  return reach;
}

/**
 * The least distance between the lines of two neighbouring staves at which nothing touches: where one reaches far,
 * the other may leave the room free.
 */
export function inkDistance(upper: PackedStaff, lower: PackedStaff): number {
  const gap = upper.trackIndex === lower.trackIndex ? GAPS.sameTrack : GAPS.otherTrack;
  let distance = gap.lines;
  for (const [position, bar] of upper.bars.entries()) {
    const { below } = bar.verticalExtent;
    const { above } = lower.bars[position]!.verticalExtent;
    distance = Math.max(
      distance,
      reachIn(position, upper.extent.below, upper.extent.belowUsage, upper.below, below) +
        reachIn(position, lower.extent.above, lower.extent.aboveUsage, lower.above, above) +
        gap.ink,
    );
  }
  return distance;
}
