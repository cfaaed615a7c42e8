/*
 * Gives fermatas no room and no ink: measuring yields the same empty layout of height 0 for any
 * input, and emitting yields no primitives.
 */
import type { Fermata } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { TickColumn } from "../types/columns.ts";
import type { FermataLayout } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";

/**
 * Shared by the calls of measureFermata, so it must not be changed in place.
 */
const NO_FERMATA: FermataLayout = { placements: [], height: 0 };

/** The fermatas of a bar that stand over a beat of this staff. */
export function measureFermata(
  _fermatas: readonly Fermata[] | undefined,
  _columns: readonly TickColumn[],
  _context: EffectContext,
  _metrics: EngraveMetrics,
): FermataLayout {
  return NO_FERMATA;
}

export function emitFermata(
  _layout: FermataLayout,
  _staffBar: StaffBarLayout,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
