import { updateTrack } from "../edit/update.ts";
import { clampIndex } from "../places/position.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";

/*
 * A staff group is one instrument: a track and the tracks directly below it that have `staffOfPrevious`.
 * Its members agree in name, sound, mixer values, visibility, system layout and pedalboard.
 */

/** All groups as lists of track indexes, top to bottom. */
export function staffGroups(song: SongModel): readonly (readonly number[])[] {
  const groups: number[][] = [];
  song.tracks.forEach((track, index) => {
    const last = groups.at(-1);
    if (track.staffOfPrevious && last) last.push(index);
    else groups.push([index]);
  });
  return groups;
}

/** The first track of the group; an index outside the song counts as the nearest track. */
export function groupHeadIndex(song: SongModel, trackIndex: number): number {
  let head = clampIndex(trackIndex, song.tracks.length);
  while (head > 0 && song.tracks[head]?.staffOfPrevious) head -= 1;
  return head;
}

/** The whole group of a track, head first. */
export function groupMemberIndexes(song: SongModel, trackIndex: number): readonly number[] {
  const members = [groupHeadIndex(song, trackIndex)];
  for (let next = members[0]! + 1; song.tracks[next]?.staffOfPrevious; next += 1) members.push(next);
  return members;
}

/** `updateTrack` for every member of the track's group. */
export const updateTrackGroup = (
  song: SongModel,
  trackIndex: number,
  update: (track: TrackModel) => TrackModel,
): SongModel =>
  groupMemberIndexes(song, trackIndex).reduce((result, index) => updateTrack(result, index, update), song);
