/*
 * Follows the pedal from bar to bar to tell its state at each bar's start; the layout stays empty,
 * of height 0, and nothing is drawn.
 */
import type { BarModel, SustainPedal } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { SustainPedalLayout } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";

const NO_PEDAL: SustainPedalLayout = { segments: [], height: 0 };

/** Whether the pedal is down where each bar begins. */
export function sustainPedalCarry(bars: readonly BarModel[]): readonly boolean[] {
  let isDown = false;
  return bars.map((bar) => {
    const atStart = isDown;
    // Sorts a copy, as the positions may come in any order; of equal positions the one later in
    // the list counts.
    const last = [...(bar.sustainPedals ?? [])].sort((a, b) => a.position - b.position).at(-1);
    // A bar without marks keeps the state: down in the first bar and up in the third gives false,
    // true, true, then false.
    if (last) isDown = last.type === "down";
    return atStart;
  });
}

/** Where the pedal is held in a bar. */
export function measureSustainPedal(
  _pedals: readonly SustainPedal[] | undefined,
  _isDownAtStart: boolean,
  _context: EffectContext,
  _metrics: EngraveMetrics,
): SustainPedalLayout {
  return NO_PEDAL;
}

export function emitSustainPedal(
  _layout: SustainPedalLayout,
  _bar: AlignedBar,
  _staffBar: StaffBarLayout,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
