import { type GlyphName, type GlyphPrimitive, glyphMetrics, type TextPrimitive } from "@quavrelle/paint";
import { glyph, text } from "../draw.ts";
import { staffBottomOf } from "../staff-places.ts";
import { bandOffset } from "../system/bands.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BandPlace } from "../types/effects.ts";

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
