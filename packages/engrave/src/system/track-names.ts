import {
  derivedShortName,
  type SongModel,
  type TrackNameMode,
  type TrackNameOrientation,
  type TrackNamePolicy,
} from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { textWidth } from "../text.ts";
import type { PlacedTrackName } from "../types/aligned.ts";
import type { StaffGroup, TrackNameLayout, TrackNameSlot } from "../types/plans.ts";

const NO_SLOTS: readonly TrackNameSlot[] = Object.freeze([]);

function slotsOf(
  song: SongModel,
  groups: readonly StaffGroup[],
  mode: TrackNameMode = "shortName",
  orientation: TrackNameOrientation = "vertical",
): readonly TrackNameSlot[] {
  // Beside others everyone must know whose staff it is.
  const isAlone = groups.length === 1;
  return groups.flatMap(({ trackIndexes, firstStaff, lastStaff }) => {
    const { name: fullName, shortName = isAlone ? "" : derivedShortName(fullName) } =
      song.tracks[trackIndexes[0]!]!;
    const name = mode === "fullName" ? fullName : shortName;
    return name.trim() ? [{ firstStaff, lastStaff, text: name, orientation }] : [];
  });
}

/** The room left of the brackets that the widest name needs; 0 without names. */
function columnWidth(slots: readonly TrackNameSlot[], metrics: EngraveMetrics): number {
  const { trackNameSize, trackNameGap, textAdvanceRatios } = metrics;
  if (slots.length === 0) return 0;
  const widths = slots.map(({ text: name, orientation }) =>
    orientation === "vertical" ? trackNameSize : textWidth(name, trackNameSize, textAdvanceRatios),
  );
  return Math.max(...widths) + trackNameGap;
}

/** The names that stand left of the first and of the other systems, one for each instrument. */
export function resolveTrackNames(
  song: SongModel,
  groups: readonly StaffGroup[],
  metrics: EngraveMetrics,
): TrackNameLayout {
  const policy: TrackNamePolicy =
    (groups.length === 1 ? song.singleTrackTrackNamePolicy : song.multiTrackTrackNamePolicy) ?? "firstSystem";
  const firstSystem =
    policy === "hidden"
      ? NO_SLOTS
      : slotsOf(song, groups, song.firstSystemTrackNameMode, song.firstSystemTrackNameOrientation);
  const otherSystems =
    policy === "allSystems"
      ? slotsOf(song, groups, song.otherSystemsTrackNameMode, song.otherSystemsTrackNameOrientation)
      : NO_SLOTS;
  return {
    firstSystem,
    otherSystems,
    firstSystemWidth: columnWidth(firstSystem, metrics),
    otherSystemsWidth: columnWidth(otherSystems, metrics),
  };
}

export const emitTrackNames = (names: readonly PlacedTrackName[]): readonly Primitive[] =>
  names.map(({ text: name, x, y, size, orientation }) => {
    const label = text(name, x, y, size, undefined, "scoreInfo");
    return orientation === "vertical" ? { ...label, orientation } : label;
  });
