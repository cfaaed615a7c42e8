import type { TempoChange } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { TempoLayout } from "../types/effects.ts";
import type { TempoRamp } from "../types/plans.ts";

const NO_TEMPO: TempoLayout = { marks: [], ramps: [], height: 0 };

/** The first bar's tempo changes: the song's own tempo comes first unless a change stands at the start. */
export function withInitialTempo(
  changes: readonly TempoChange[] | undefined,
  songBpm: number,
  songLabel: string | undefined,
): readonly TempoChange[] {
  if (changes?.some((change) => change.position === 0)) return changes;
  const initial = { position: 0, bpm: songBpm, ...(songLabel?.trim() && { label: songLabel }) };
  return [initial, ...(changes ?? [])];
}

export function measureTempo(
  _changes: readonly TempoChange[] | undefined,
  _ramps: readonly TempoRamp[] | undefined,
  _metrics: EngraveMetrics,
): TempoLayout {
  return NO_TEMPO;
}

/** Tempo marks with their ramps. */
export function emitTempo(
  _tempo: TempoLayout,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
