import type { SimileMark } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { SimileLayout } from "../types/effects.ts";

/** The sign of a bar that repeats earlier ones; null for the first bar of a double simile, which is blank. */
export function measureSimile(_mark: SimileMark | undefined): SimileLayout | null {
  return null;
}

/** The sign of a double simile stands between its two bars, so the second one cannot open a system. */
export const canStartSystem = (mark: SimileMark | undefined): boolean => mark !== "secondOfDouble";

export function emitSimile(
  _simile: SimileLayout | null,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
