import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { BendEntry } from "../types/bends.ts";

type BeatX = (voiceIndex: number, beatIndex: number) => number | undefined;

/** One bar of a staff with whammies. */
export interface WhammyBar {
  readonly barIndex: number;
  readonly graphs: readonly BendEntry[];
  /** The middle of a beat's notes, and where it is entered: at its first grace note. */
  readonly xOf: { readonly middle: BeatX; readonly entry: BeatX };
  readonly endXOf: BeatX;
}

export interface WhammyEmitContext {
  /** In order, so that a graph can run on into the next bar. */
  readonly bars: readonly WhammyBar[];
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The whammy graphs above one staff of a system. */
export function emitWhammies(_context: WhammyEmitContext): readonly Primitive[] {
  return [];
}

/** The small heads that show a whammy's pitches on a staff with noteheads. */
export function emitWhammyHelpers(
  _staffBar: StaffBarLayout,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
