import type { SongModel } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { PlacedTrackName } from "../types/aligned.ts";
import type { StaffGroup, TrackNameLayout } from "../types/plans.ts";

const NO_NAMES: TrackNameLayout = {
  firstSystem: [],
  otherSystems: [],
  firstSystemWidth: 0,
  otherSystemsWidth: 0,
};

/** The names that stand left of the first and of the other systems. */
export function resolveTrackNames(
  _song: SongModel,
  _groups: readonly StaffGroup[],
  _metrics: EngraveMetrics,
): TrackNameLayout {
  return NO_NAMES;
}

export function emitTrackNames(
  _names: readonly PlacedTrackName[],
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
