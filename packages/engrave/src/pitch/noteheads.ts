import { clamp, type NoteValue } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";

/** A plain notehead. */
export function defaultNoteheadGlyph(duration: NoteValue): GlyphName {
  if (duration === "whole") return "noteheadWhole";
  return duration === "half" ? "noteheadHalf" : "noteheadBlack";
}

/** The head of a harmonic. */
export const diamondGlyph = (duration: NoteValue): GlyphName =>
  duration === "whole" || duration === "half" ? "noteheadDiamondWhiteWide" : "noteheadDiamondBlackWide";

/** The head of a note of standard notation. */
export function noteheadGlyph(duration: NoteValue, isDead: boolean, isNaturalHarmonic: boolean): GlyphName {
  if (isDead) return "noteheadXOrnate";
  return isNaturalHarmonic ? diamondGlyph(duration) : defaultNoteheadGlyph(duration);
}

/** Beyond every pitch in every clef. */
const FARTHEST_STEP = 100;

/**
 * Keeps a head near its staff. Files may name any staff line and any transposition, and each step needs paper
 * and ledger lines.
 */
export const boundedSteps = (steps: number): number => clamp(steps, -FARTHEST_STEP, FARTHEST_STEP);
