import {
  barCapacityTicks,
  createEmptyMasterBar,
  createFollowingBar,
  DEFAULT_TIME_SIGNATURE,
  resolveTimeSignatures,
  type SongModel,
  type TrackModel,
} from "@quavrelle/model";

/** How many ticks each bar holds. Bars past the end of the song go on in its last time signature. */
export function createCapacityResolver(song: SongModel): (barIndex: number) => number {
  const signatures = resolveTimeSignatures(song.masterBars);
  return (barIndex) => barCapacityTicks(signatures[barIndex] ?? signatures.at(-1) ?? DEFAULT_TIME_SIGNATURE);
}

/** The song with so many bars in all its tracks. What a track lacks is filled with rests. */
export function lengthenSong(song: SongModel, barCount: number): SongModel {
  const added = Array.from({ length: barCount - song.masterBars.length }, createEmptyMasterBar);
  if (added.length === 0) return song;
  const capacityOf = createCapacityResolver(song);
  const lengthened = (track: TrackModel): TrackModel => {
    const last = track.bars.at(-1);
    const missing = Array.from({ length: barCount - track.bars.length }, (_, index) =>
      createFollowingBar(last, capacityOf(track.bars.length + index)),
    );
    return missing.length > 0 ? { ...track, bars: [...track.bars, ...missing] } : track;
  };
  return { ...song, masterBars: [...song.masterBars, ...added], tracks: song.tracks.map(lengthened) };
}
