import type { StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphMetrics } from "@quavrelle/paint";

/** By the number of flags. */
const FLAGS: Readonly<Record<StemDirection, readonly (GlyphName | undefined)[]>> = {
  up: [undefined, "flag8thUp", "flag16thUp", "flag32ndUp", "flag64thUp"],
  down: [undefined, "flag8thDown", "flag16thDown", "flag32ndDown", "flag64thDown"],
};

export const flagGlyph = (flags: number, direction: StemDirection): GlyphName | undefined =>
  FLAGS[direction][flags];

/** How far flags reach beyond the tip of their stem, in staff spaces: many of them start outside it. */
export function flagOverhang(flags: number, direction: StemDirection): number {
  const name = flagGlyph(flags, direction);
  if (!name) return 0;
  const { bbox } = glyphMetrics(name);
  return direction === "up" ? -bbox.y0 : bbox.y1;
}
