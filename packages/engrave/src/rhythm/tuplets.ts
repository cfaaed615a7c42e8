import type { BarModel } from "@quavrelle/model";
import type { StemSource, TupletGroup } from "../types/rhythm.ts";

/** The tuplets of a bar, voice by voice. Without `bracketHooks` only their numbers are drawn. */
export function buildTupletGroups(
  _bar: BarModel,
  _source: StemSource | undefined,
  _bracketHooks = true,
): readonly TupletGroup[] {
  return [];
}
