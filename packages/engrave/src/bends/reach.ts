import type { EngraveMetrics } from "../metrics.ts";
import type { BendEntry, BendLabelSlot } from "../types/bends.ts";
import { groupTabBends, tabBendGroupLayout } from "./groups.ts";
import { bendInkTop } from "./paths.ts";
import { whammyGraphExtent } from "./whammy-shape.ts";

/** Distance between the values of a stack, in text sizes. */
export const LABEL_LINE = 1.2;

/** The top of a stack of values. */
function slotTop({ baseY, values }: BendLabelSlot, metrics: EngraveMetrics): number {
  const stack = metrics.effectTextSize * (1 + (values.length - 1) * LABEL_LINE);
  return baseY - metrics.bendLabelPadding - stack;
}

/** How far the bends of a tablature bar rise above its top line, labels included; 0 without bends. */
export function bendReach(entries: readonly BendEntry[], lineCount: number, metrics: EngraveMetrics): number {
  if (entries.length === 0) return 0;
  let reach = 0;
  for (const group of groupTabBends(entries.filter((entry) => entry.kind === "bend"))) {
    const { shared, slots } = tabBendGroupLayout(group, lineCount, metrics);
    reach = Math.max(reach, -bendInkTop(shared, metrics), ...slots.map((slot) => -slotTop(slot, metrics)));
  }
  return reach;
}

/** How far whammy graphs go below and above their zero line, which has a band on each side. */
export function whammyReach(
  entries: readonly BendEntry[],
  metrics: EngraveMetrics,
): { readonly dip: number; readonly rise: number } {
  const reach = { dip: 0, rise: 0 };
  for (const entry of entries) {
    if (entry.kind !== "whammy") continue;
    const { dip, rise } = whammyGraphExtent(entry, metrics);
    reach.dip = Math.max(reach.dip, metrics.bendStaffPadding + dip);
    // The zero line's own ink: a band without height would stand on top of whatever other bars reach up to.
    reach.rise = Math.max(reach.rise, rise, metrics.bendLineThickness / 2);
  }
  return reach;
}
