import { groupMemberIndexes, type SongModel, type TrackModel, updateTrack } from "@quavrelle/model";

/** Changes a track and every other staff of its instrument in the same way. */
export const updateTrackGroup = (
  song: SongModel,
  trackIndex: number,
  change: (track: TrackModel) => TrackModel,
): SongModel =>
  groupMemberIndexes(song, trackIndex).reduce((changed, index) => updateTrack(changed, index, change), song);
