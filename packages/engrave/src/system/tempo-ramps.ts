import type { MasterBarModel } from "@quavrelle/model";
import type { TempoRamp } from "../types/plans.ts";

/** The gradual tempo changes of every bar that has any. */
export function tempoRampsOf(
  _masterBars: readonly MasterBarModel[],
): ReadonlyMap<number, readonly TempoRamp[]> {
  return new Map();
}
