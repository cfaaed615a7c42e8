import { keySignatureOffset, type Spelling } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";

/** From a double flat to a double sharp. */
const ACCIDENTAL_GLYPHS: readonly GlyphName[] = [
  "accidentalDoubleFlat",
  "accidentalFlat",
  "accidentalNatural",
  "accidentalSharp",
  "accidentalDoubleSharp",
];

export function accidentalGlyph(offset: number): GlyphName | null {
  return ACCIDENTAL_GLYPHS[offset + 2] ?? null;
}

/**
 * The accidental to draw, null when the pitch is clear without one. `registered` is the offset last shown at
 * the same step of the bar, null when none was.
 */
export function computeAccidental(
  keyAccidentals: number,
  spelling: Spelling,
  registered: number | null,
): GlyphName | null {
  const inForce = registered ?? keySignatureOffset(keyAccidentals, spelling.degree);
  return spelling.accidentalOffset === inForce ? null : accidentalGlyph(spelling.accidentalOffset);
}
