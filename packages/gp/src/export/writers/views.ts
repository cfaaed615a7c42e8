import { clamp, isSameValue, type SongModel, type TrackModel } from "@quavrelle/model";
import {
  decodeFlags,
  type LayoutConfiguration,
  type PartConfiguration,
  TRACK_FLAG_BITS,
  type TrackFlags,
} from "../../archive/index.ts";

/** A track of the file to be written. */
export interface TrackOrigin {
  /** Its staves in the song. */
  readonly staves: readonly TrackModel[];
  /** The place it had in the file until now; undefined for a new track. */
  readonly source: number | undefined;
}

/** Standard notation and tablature. */
const USUAL_FLAGS = decodeFlags(TRACK_FLAG_BITS.showStandardNotation | TRACK_FLAG_BITS.showTablature);

/**
 * What the views show of the tracks. Each track takes its view along; new ones are shown as usual. The very same
 * when nothing changes, or when the views aren't one for all tracks and one for each.
 */
export function withViews(
  configuration: PartConfiguration,
  { multiTrackMultiBarRest, perTrackMultiBarRest = [] }: SongModel,
  tracks: readonly TrackOrigin[],
): PartConfiguration {
  const [all, ...single] = configuration.scoreViews;
  if (!all || single.length !== all.trackFlags.length) return configuration;
  const scoreViews = [
    {
      isMultiRest: multiTrackMultiBarRest === true,
      trackFlags: tracks.map(({ source = -1, staves }) => flagsFor(staves[0]!, all.trackFlags[source])),
    },
    ...tracks.map(({ source = -1 }, index) => ({
      isMultiRest: perTrackMultiBarRest.includes(index),
      trackFlags: single[source]?.trackFlags ?? [USUAL_FLAGS],
    })),
  ];
  const trailingValue = clamp(configuration.trailingValue, 0, tracks.length);
  return unlessSame({ scoreViews, trailingValue }, configuration);
}

/** The flags for the notations that the track shows. A track must show some; only strings have tablature. */
function flagsFor(track: TrackModel, present: TrackFlags = USUAL_FLAGS): TrackFlags {
  const shown = present.raw || TRACK_FLAG_BITS.showStandardNotation;
  const wanted = {
    showStandardNotation: track.showStandardNotation !== false,
    showTablature: track.tuning ? track.showTablature !== false : decodeFlags(shown).showTablature,
    showSlash: track.showSlash === true,
    showNumbered: track.showNumbered === true,
  };
  const names = Object.keys(wanted) as (keyof typeof wanted)[];
  const bits = names.reduce((sum, name) => sum + (wanted[name] ? TRACK_FLAG_BITS[name] : 0), 0);
  const known = names.reduce((sum, name) => sum + TRACK_FLAG_BITS[name], 0);
  return bits === 0 || bits === (shown & known) ? present : decodeFlags((shown & ~known) | bits);
}

/** Which tracks the view of all tracks shows. The very same when nothing changes. */
export function withVisibility(
  configuration: LayoutConfiguration,
  tracks: readonly TrackOrigin[],
): LayoutConfiguration {
  const { trailingValue, unknownTrackFlags } = configuration;
  const changed = {
    ...configuration,
    trackVisibility: tracks.map(({ staves }) => staves[0]!.isVisibleOnMultiTrack !== false),
    unknownTrackFlags: tracks.map(
      ({ source = -1 }) => unknownTrackFlags[source] ?? unknownTrackFlags.at(-1) ?? 255,
    ),
    trailingValue: clamp(trailingValue, 0, Math.max(0, tracks.length - 1)),
  };
  return unlessSame(changed, configuration);
}

const unlessSame = <Value>(changed: Value, present: Value): Value =>
  isSameValue(changed, present) ? present : changed;
