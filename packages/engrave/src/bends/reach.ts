import type { EngraveMetrics } from "../options.ts";
import type { BendEntry } from "../types/bends.ts";

/** How far the bends of a tablature bar rise above its top line, labels included; 0 without bends. */
export function bendReach(
  _entries: readonly BendEntry[],
  _lineCount: number,
  _metrics: EngraveMetrics,
): number {
  return 0;
}

/** How far whammy graphs go below and above their zero line, which has a band on each side. */
export function whammyReach(
  _entries: readonly BendEntry[],
  _metrics: EngraveMetrics,
): { readonly dip: number; readonly rise: number } {
  return { dip: 0, rise: 0 };
}
