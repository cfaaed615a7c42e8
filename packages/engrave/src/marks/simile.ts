import type { SimileMark } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { centeredGlyph } from "../draw.ts";
import { staffCenter } from "../staves.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { SimileLayout } from "../types/marks.ts";

/** The sign of a bar that repeats earlier ones; null for the first bar of a double simile, which is blank. */
export function measureSimile(mark: SimileMark | undefined): SimileLayout | null {
  if (mark === "simple") return { glyph: "repeat1Bar", placement: "barCenter" };
  if (mark === "secondOfDouble") return { glyph: "repeat2Bars", placement: "barStart" };
  return null;
}

/** The sign of a double simile stands between its two bars, so the second one cannot open a system. */
export const canStartSystem = (mark: SimileMark | undefined): boolean => mark !== "secondOfDouble";

export function emitSimile(
  simile: SimileLayout | null,
  bar: AlignedBar,
  staff: AlignedStaff,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!simile) return [];
  const x = simile.placement === "barCenter" ? bar.x + bar.width / 2 : bar.x;
  return [centeredGlyph(simile.glyph, x, staffCenter(staff), pxPerSpace)];
}
