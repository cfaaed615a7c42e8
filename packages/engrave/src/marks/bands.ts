import { type GlyphName, type GlyphPrimitive, glyphMetrics, type TextPrimitive } from "@quavrelle/paint";
import { glyph, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf, staffHeight, staffLineGap, symbolBaseOf } from "../staves.ts";
import type { AlignedStaff, StaffSpan } from "../types/aligned.ts";
import type { StaffKind } from "../types/context.ts";
import {
  ABOVE_BANDS,
  AboveBand,
  type AboveBandName,
  type BandHeights,
  type BandPlace,
  type BandUsage,
  type BarMark,
  BELOW_BANDS,
  BelowBand,
  type BelowBandName,
  type PackedBands,
  SHARED_BANDS,
  type StaffBandExtent,
} from "../types/marks.ts";
import type { MeasuredBar } from "../types/measured.ts";

/** What one staff needs around it over a list of bars. */
export function staffExtent(measurements: readonly MeasuredBar[], bars: readonly number[]): StaffBandExtent {
  const aboveUsage = emptyUsage(ABOVE_BANDS.length, bars.length);
  const belowUsage = emptyUsage(BELOW_BANDS.length, bars.length);
  const above = [...NO_BANDS_ABOVE];
  const below = [...NO_BANDS_BELOW];
  const add = (total: number[], usage: BandUsage, heights: BandHeights, position: number) => {
    for (let band = 0; band < heights.length; band += 1) {
      const height = heights[band]!;
      if (height > 0) markUsage(usage, band, position);
      if (height > total[band]!) total[band] = height;
    }
  };
  for (let position = 0; position < bars.length; position += 1) {
    const extent = measurements[bars[position]!]?.verticalExtent;
    if (!extent) continue;
    add(above, aboveUsage, extent.above, position);
    add(below, belowUsage, extent.below, position);
    if (extent.above[AboveBand.volta]! > 0) {
      // The bracket of an ending is as long as its bar: it would meet the marks of the bars beside it.
      markUsage(aboveUsage, AboveBand.volta, position - 1);
      markUsage(aboveUsage, AboveBand.volta, position + 1);
    }
  }
  return { above, below, aboveUsage, belowUsage };
}

/** Both sides of a staff, packed; in staff spaces. */
export function packStaff(
  extent: StaffBandExtent,
  kind: StaffKind,
  metrics: EngraveMetrics,
): { readonly above: PackedBands; readonly below: PackedBands } {
  const base = symbolBaseOf(kind, metrics);
  return {
    above: packBands(extent.above, extent.aboveUsage, base, AboveBand.whammyDip),
    below: packBands(extent.below, extent.belowUsage, base, BelowBand.golpeThumb),
  };
}

/**
 * Stacks the bands of one side from the staff outwards. Bands may share a height when no bar uses both. From
 * `firstFloating` on, none starts nearer to the staff than `base`.
 */
export function packBands(heights: BandHeights, usage: BandUsage, base = 0, firstFloating = 1): PackedBands {
  const offsets: number[] = [];
  const placed: number[] = [];
  let previous = 0;
  let total = 0;
  for (const [band, height] of heights.entries()) {
    if (height <= 0) {
      offsets.push(total);
      continue;
    }
    let offset = band < firstFloating ? previous : Math.max(previous, base);
    for (const earlier of placed) {
      if (usageOverlaps(usage[earlier], usage[band])) {
        offset = Math.max(offset, offsets[earlier]! + heights[earlier]!);
      }
    }
    offsets.push(offset);
    placed.push(band);
    previous = offset;
    total = Math.max(total, offset + height);
  }
  return total === 0 ? EMPTY_PACKING : { offsets, total };
}

function usageOverlaps(a: Uint32Array | undefined, b: Uint32Array | undefined): boolean {
  if (!a || !b) return false;
  const length = Math.min(a.length, b.length);
  for (let word = 0; word < length; word += 1) if ((a[word]! & b[word]!) !== 0) return true;
  return false;
}

export const EMPTY_PACKING: PackedBands = Object.freeze({ offsets: Object.freeze([]), total: 0 });

/** How far a band's inner edge stands off the staff. */
export const bandOffset = (packed: PackedBands, band: number): number => packed.offsets[band] ?? 0;

/** The packing in another unit. */
export function scaleBands(packed: PackedBands, factor: number): PackedBands {
  if (packed.total === 0) return EMPTY_PACKING;
  return { offsets: packed.offsets.map((offset) => offset * factor), total: packed.total * factor };
}

/** The height of every staff over the whole song, by which braces are sized. */
export function documentStaffSpans(
  measurements: readonly (readonly MeasuredBar[])[],
  lineCounts: readonly number[],
  kinds: readonly StaffKind[],
  metrics: EngraveMetrics,
): StaffSpan[] {
  return measurements.map((bars, staff) => {
    const kind = kinds[staff]!;
    const packed = packStaff(staffExtent(bars, [...bars.keys()]), kind, metrics);
    return {
      height: staffHeight(lineCounts[staff]!, staffLineGap(kind, metrics)),
      above: packed.above.total,
      below: packed.below.total,
    };
  });
}

/** Whether a mark belongs to the whole score, and is drawn over the first staff of a system only. */
export const isShared = ({ bands }: BarMark): boolean =>
  bands.some(({ side, band }) => side === "above" && SHARED_BANDS.has(band));

/** Without what is drawn over the first staff of a system only. */
export function withoutSharedBands(extent: StaffBandExtent): StaffBandExtent {
  return { ...extent, above: extent.above.map((height, band) => (SHARED_BANDS.has(band) ? 0 : height)) };
}

export function emptyUsage(bandCount: number, barCount: number): BandUsage {
  const words = Math.max(1, Math.ceil(barCount / 32));
  return Array.from({ length: bandCount }, () => new Uint32Array(words));
}

/** Notes that a band is used in the bar at a position of the list that is being packed. */
export function markUsage(usage: BandUsage, band: number, barPosition: number): void {
  const words = usage[band];
  const word = barPosition >>> 5;
  if (words && word < words.length) words[word] = words[word]! | (1 << (barPosition & 31));
}

/** Shared by every measurement that uses no band. */
export const NO_BANDS_ABOVE: BandHeights = Object.freeze(ABOVE_BANDS.map(() => 0));
export const NO_BANDS_BELOW: BandHeights = Object.freeze(BELOW_BANDS.map(() => 0));

/** Heights by band name as a list in band order; what is not named is 0. */
export const aboveBands = (heights: Partial<Record<AboveBandName, number>>): BandHeights =>
  ABOVE_BANDS.map((name) => heights[name] ?? 0);
export const belowBands = (heights: Partial<Record<BelowBandName, number>>): BandHeights =>
  BELOW_BANDS.map((name) => heights[name] ?? 0);

/** The larger height of each band. An operand that decides alone is returned itself, so shared lists stay shared. */
export function widestBands(a: BandHeights, b: BandHeights): BandHeights {
  if (a === b || isEmpty(a)) return b;
  if (isEmpty(b)) return a;
  return a.map((height, band) => Math.max(height, b[band] ?? 0));
}

const isEmpty = (heights: BandHeights): boolean => heights.every((height) => height === 0);

/** The heights with one band at least so high; the same list when it already is. */
export function raise(heights: BandHeights, band: number, height: number): BandHeights {
  return height > heights[band]! ? heights.with(band, height) : heights;
}

/*
 * Marks above a staff stand on a line, marks below hang from one: the inner edge of their band, `gap` further
 * out. Pixels.
 */

export function bandLine(staff: AlignedStaff, { side, band }: BandPlace, gap: number): number {
  return side === "above"
    ? staff.top - bandOffset(staff.bands, band) - gap
    : staffBottomOf(staff) + bandOffset(staff.bandsBelow, band) + gap;
}

export function bandGlyph(
  name: GlyphName,
  x: number,
  lineY: number,
  size: number,
  side: BandPlace["side"] = "above",
): GlyphPrimitive {
  const { bbox } = glyphMetrics(name);
  return glyph(name, x, lineY - (side === "above" ? bbox.y1 : bbox.y0) * size, size);
}

/** The vertical middle of a text of that size. */
export const bandTextY = (lineY: number, size: number, side: BandPlace["side"] = "above"): number =>
  lineY + (side === "above" ? -size : size) / 2;

export const bandText = (
  content: string,
  x: number,
  lineY: number,
  size: number,
  side: BandPlace["side"] = "above",
): TextPrimitive => text(content, x, bandTextY(lineY, size, side), size);
