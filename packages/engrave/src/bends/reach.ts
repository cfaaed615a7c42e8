import { glyphMetrics } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBeatKey } from "../pitch/staff-beats.ts";
import type { BendEntry, BendGraph, BendGroupLayout, BendLabelSlot } from "../types/bends.ts";
import type { StaffBeat } from "../types/staff-beat.ts";
import { groupBends, headBendGroupLayout, tabBendGroupLayout } from "./groups.ts";
import { bendInkTop } from "./paths.ts";
import { whammyGraphExtent } from "./whammy-shape.ts";

/** Distance between the values of a stack, in text sizes. */
export const LABEL_LINE = 1.2;

/** The top of a stack of values. */
function slotTop({ baseY, values }: BendLabelSlot, metrics: EngraveMetrics): number {
  const stack = metrics.effectTextSize * (1 + (values.length - 1) * LABEL_LINE);
  return baseY - metrics.bendLabelPadding - stack;
}

/** The top of bends that are drawn as one, labels included. */
const groupTop = ({ shared, slots }: BendGroupLayout, metrics: EngraveMetrics): number =>
  Math.min(bendInkTop(shared, metrics), ...slots.map((slot) => slotTop(slot, metrics)));

const bendsOf = (entries: readonly BendEntry[]) => entries.filter((entry) => entry.kind === "bend");

/** How far the bends of a tablature bar rise above its top line, labels included; 0 without bends. */
export function bendReach(entries: readonly BendEntry[], lineCount: number, metrics: EngraveMetrics): number {
  if (entries.length === 0) return 0;
  const tops = groupBends(bendsOf(entries)).map((group) =>
    groupTop(tabBendGroupLayout(group, lineCount, metrics), metrics),
  );
  return -Math.min(0, ...tops);
}

const NO_TOPS: ReadonlyMap<string, number> = new Map();

/** The tops of the bends on a staff with noteheads, by `staffBeatKey`, in staff spaces below the top line. */
export function headBendTops(
  entries: readonly BendEntry[],
  staffBeats: readonly StaffBeat[],
  metrics: EngraveMetrics,
): ReadonlyMap<string, number> {
  if (entries.length === 0) return NO_TOPS;
  const beats = new Map(
    staffBeats.map((beat) => [
      staffBeatKey(beat.voiceIndex, beat.beatIndex, beat.isGrace, beat.graceIndex),
      beat,
    ]),
  );
  const keyOf = ({ voiceIndex, beatIndex, graceIndex }: BendGraph) =>
    staffBeatKey(voiceIndex, beatIndex, graceIndex !== undefined, graceIndex);
  const topOf = (bend: BendGraph) => {
    const head = beats.get(keyOf(bend))?.heads.find(({ string }) => string === bend.string);
    return head && head.steps / 2 + glyphMetrics(head.glyph).bbox.y0;
  };
  const tops = new Map<string, number>();
  for (const group of groupBends(bendsOf(entries).filter((bend) => topOf(bend) !== undefined))) {
    const key = keyOf(group.leader);
    const top = groupTop(headBendGroupLayout(group, topOf, metrics), metrics);
    tops.set(key, Math.min(top, tops.get(key) ?? top));
  }
  return tops;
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
