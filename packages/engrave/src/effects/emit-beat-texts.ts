import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { BeatTextLayout } from "../types/effects.ts";

export interface BeatTextContext {
  readonly layout: BeatTextLayout;
  readonly staffBar: StaffBarLayout;
  readonly staff: AlignedStaff;
  /** Texts are kept between these. */
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

export function emitBeatText(_context: BeatTextContext): readonly Primitive[] {
  return [];
}
