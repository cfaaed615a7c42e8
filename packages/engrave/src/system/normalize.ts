/*
 * Turns a song and its options into the staves to draw, together with the brackets, track names
 * and multi-bar rests that hold for the whole score. Tracks are chosen first, then each is
 * expanded into its staves, and the later plans are resolved from that list. One collector passes
 * through these steps to gather what is unsupported, and is read out only at the end.
 */
import { isStringsTrack, type SongModel, type TrackModel } from "@quavrelle/model";
import type { EngraveOptions } from "../options.ts";
import type { NormalizedScore } from "../types/plans.ts";
import type { EngraveStaff, StaffKind } from "../types/staff.ts";
import { UnsupportedCollector } from "../unsupported.ts";
import { resolveBrackets, resolveStaffGroups } from "./brackets.ts";
import { countUncollapsedMultiBarRest, resolveMultiRest } from "./multi-rest.ts";
import { resolveTrackNames } from "./track-names.ts";

const DEFAULT_LINE_COUNT = 5;

/** The tracks to engrave, in the order asked for. */
function selectTrackIndexes(
  song: SongModel,
  options: Pick<EngraveOptions, "visibleTracks">,
): readonly number[] {
  // A given list keeps its order and its repeats, while indexes without a track are dropped: [2,
  // 9, 0] in a song of three tracks gives [2, 0]. An empty list also counts as given and yields no
  // staves.
  if (options.visibleTracks) return options.visibleTracks.filter((index) => song.tracks[index]);
  return [...song.tracks.keys()].filter((index) => song.tracks[index]!.isVisibleOnMultiTrack !== false);
}

function stavesOf(track: TrackModel, trackIndex: number, collector: UnsupportedCollector): EngraveStaff[] {
  const staff = (kind: StaffKind, lineCount: number): EngraveStaff => ({
    trackIndex,
    track,
    kind,
    lineCount,
  });
  const showsNotation = track.showStandardNotation !== false;
  const notationLines = track.standardNotationLineCount ?? DEFAULT_LINE_COUNT;
  // Percussion returns early, so its track never reaches the slash, tablature or numbered branches
  // below.
  if (track.isPercussion) {
    if (showsNotation) return [staff("percussion", notationLines)];
    collector.add("percussion-hidden");
    return [];
  }
  if (track.showNumbered) collector.add("numbered-notation");
  const hasStrings = isStringsTrack(track);
  const staves: EngraveStaff[] = [];
  if (track.showSlash) staves.push(staff("slash", DEFAULT_LINE_COUNT));
  if (showsNotation) staves.push(staff("standard", notationLines));
  // One line per string: a tuning of six entries gives a staff of six lines.
  if (hasStrings && track.showTablature !== false) staves.push(staff("tab", track.tuning!.length));
  if (staves.length === 0) collector.add(hasStrings ? "tablature-hidden" : "pitched-staff");
  return staves;
}

/** Reduces a song to the staves that will be drawn, and makes the plans that hold for all its systems. */
export function normalize(song: SongModel, options: EngraveOptions): NormalizedScore {
  const collector = new UnsupportedCollector();
  const staves = selectTrackIndexes(song, options).flatMap((index) =>
    stavesOf(song.tracks[index]!, index, collector),
  );
  for (const masterBar of song.masterBars) if (masterBar.tripletFeel) collector.add("triplet-feel");
  const multiRest = resolveMultiRest(song, staves);
  countUncollapsedMultiBarRest(song, staves, multiRest, collector);
  const groups = resolveStaffGroups(staves);
  return {
    staves,
    brackets: resolveBrackets(groups, song.bracketExtendMode ?? "groupStaves"),
    trackNames: resolveTrackNames(song, groups, options.metrics),
    multiRest,
    unsupported: collector.toItems(),
  };
}
