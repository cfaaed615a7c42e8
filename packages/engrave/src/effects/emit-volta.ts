import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { VoltaLayout } from "../types/effects.ts";

/** The bracket of an alternate ending over one bar. */
export function emitVolta(
  _volta: VoltaLayout | null,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
