import type { Direction } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { NavigationLayout } from "../types/effects.ts";

export const NO_NAVIGATION: NavigationLayout = { targets: [], jumps: [], height: 0 };

/** Segno, coda and the instructions to jump there. */
export function measureNavigation(
  _directions: readonly Direction[] | undefined,
  _metrics: EngraveMetrics,
): NavigationLayout {
  return NO_NAVIGATION;
}

export function emitNavigation(
  _navigation: NavigationLayout,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
