import type { StemDirection } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { BarEffects } from "../types/effects.ts";

type BeatX = (voiceIndex: number, beatIndex: number) => number | undefined;

/** Pixels from the system's top. Lookups give undefined for a beat that was not drawn. */
export interface EffectEmitContext {
  readonly effects: BarEffects;
  /** Where a beat's body begins, and its column. */
  readonly xOf: BeatX;
  readonly columnXOf: BeatX;
  readonly directionOf: (voiceIndex: number, beatIndex: number) => StemDirection;
  /** The height of a beat's notes. */
  readonly spanOf: (
    voiceIndex: number,
    beatIndex: number,
  ) => { readonly top: number; readonly bottom: number } | undefined;
  /** The ends of a beat's stem; undefined without a stem plan. */
  readonly stemSpanOf:
    | ((voiceIndex: number, beatIndex: number) => { readonly foot: number; readonly tip: number } | undefined)
    | undefined;
  readonly staff: AlignedStaff;
  /** The bottom line. */
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** The band symbols of a staff bar, then its marks. */
export function emitEffects(_context: EffectEmitContext): readonly Primitive[] {
  return [];
}
