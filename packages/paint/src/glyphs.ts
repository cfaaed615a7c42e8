import { GLYPH_TABLE, type GlyphShape } from "./glyph-table.ts";

/** A music glyph by its name in the Standard Music Font Layout. */
export type GlyphName = keyof typeof GLYPH_TABLE;

const shapes: Readonly<Record<string, GlyphShape>> = GLYPH_TABLE;

/** True for the names that can be drawn; names from files need this test first. */
export function isGlyphName(name: string): name is GlyphName {
  return Object.hasOwn(GLYPH_TABLE, name);
}

/** Outline and ink box of a glyph in staff spaces; undefined for a name that the table lacks. */
export function glyphOutline(name: string): Pick<GlyphShape, "d" | "bbox"> | undefined {
  return Object.hasOwn(shapes, name) ? shapes[name] : undefined;
}

/** Advance and ink box of a glyph in staff spaces, y growing downwards. */
export function glyphMetrics(name: GlyphName): Pick<GlyphShape, "advance" | "bbox"> {
  return GLYPH_TABLE[name];
}

export function glyphAdvance(name: GlyphName): number {
  return GLYPH_TABLE[name].advance;
}
