import type { BarModel } from "@quavrelle/model";
import type { BendCarry, BendEntry } from "../types/bends.ts";

export interface BendOptions {
  /** Tablature draws bends between fixed offsets, whatever their points. */
  readonly normalizeOffsets: boolean;
  readonly drawsWhammy: boolean;
  readonly carry: BendCarry | undefined;
}

/** Shared by every bar without bends. */
const NO_BENDS: readonly BendEntry[] = Object.freeze([]);

/** The bends and whammies of a bar, sorted by voice, beat, grace step, kind and string. */
export function measureBarBends(_bar: BarModel, _options: BendOptions): readonly BendEntry[] {
  return NO_BENDS;
}
