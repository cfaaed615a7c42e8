import { compact } from "../edit/compact.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";

/**
 * The song with tracks added, removed or moved. What names a track by its index follows that track, which
 * is recognised by its record: keep the records of the tracks that stay, and change them before or after.
 */
export function withTracks(song: SongModel, tracks: readonly TrackModel[]): SongModel {
  const indexes = new Map(tracks.map((track, index) => [track, index]));
  const followed = song.perTrackMultiBarRest
    ?.flatMap((oldIndex) => {
      const track = song.tracks[oldIndex];
      const index = track && indexes.get(track);
      return index === undefined ? [] : [index];
    })
    .sort((a, b) => a - b);
  return compact<SongModel>({
    ...song,
    tracks,
    perTrackMultiBarRest: followed?.length ? followed : undefined,
  });
}
