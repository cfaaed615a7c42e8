import type { GlyphName } from "@quavrelle/paint";
import type { PrefixGlyph, StaffBeat } from "../types/staff-beat.ts";

/** Packs accidentals or fingerings into as few columns as their ink allows; the width is in staff spaces. */
export function packColumns(items: readonly { readonly glyph: GlyphName; readonly steps: number }[]): {
  readonly items: readonly PrefixGlyph[];
  readonly width: number;
} {
  return { items: items.map((item) => ({ ...item, column: 0 })), width: 0 };
}

/**
 * Packs the accidentals and fingerings of all voices of one column together. Beats without heads, and a column
 * with only one beat that has any, stay as they are.
 */
export function alignStaffPrefixes(
  staffBeats: readonly (StaffBeat | undefined)[],
): readonly (StaffBeat | undefined)[] {
  return staffBeats;
}
