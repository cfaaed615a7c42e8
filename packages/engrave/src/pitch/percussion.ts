import type { BarModel, PercussionArticulation, StemDirection } from "@quavrelle/model";
import type { GlyphName } from "@quavrelle/paint";
import type { StaffBeat, TechniqueGlyph } from "../types/staff-beat.ts";

/** The heads of every beat of a bar of drums, from the track's kit. */
export function buildPercussionBeats(
  _bar: BarModel,
  _context: { readonly articulations: readonly PercussionArticulation[] },
): readonly StaffBeat[] {
  return [];
}

/** The technique glyphs of a beat by the side on which they stand, each once on a side. */
export interface TechniqueStack {
  readonly above: readonly GlyphName[];
  readonly below: readonly GlyphName[];
  readonly inside: readonly TechniqueGlyph[];
}

const EMPTY_STACK: TechniqueStack = { above: [], below: [], inside: [] };

export function techniqueStack(
  _techniques: readonly TechniqueGlyph[],
  _stemDirection: StemDirection,
): TechniqueStack {
  return EMPTY_STACK;
}
