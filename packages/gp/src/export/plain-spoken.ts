import {
  type BarModel,
  compact,
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  isSameValue,
  type KeySignature,
  type MasterBarModel,
  resolveTimeSignatures,
  type SongModel,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import { withoutCommonLetRing } from "../import/bars.ts";
import { keyTrackOf, trackKeys } from "./track-keys.ts";

/**
 * The same music in few words, to find out whether two songs differ in more than how they put it: signatures stand
 * only where they change, tracks have keys of their own only when these are not the song's, and a track all
 * of whose notes ring says so once.
 */
export function plainSpoken(song: SongModel): SongModel {
  const times = changesOf(resolveTimeSignatures(song.masterBars), DEFAULT_TIME_SIGNATURE);
  const keyTrack = keyTrackOf(song);
  const songKeys = keyTrack ? trackKeys(song, keyTrack) : [];
  const keys = changesOf(songKeys, DEFAULT_KEY_SIGNATURE);
  return {
    ...song,
    masterBars: song.masterBars.map((masterBar, index) =>
      compact<MasterBarModel>({ ...masterBar, timeSignature: times[index], keySignature: keys[index] }),
    ),
    tracks: song.tracks.map((track) => plainTrackOf(track, trackKeys(song, track), songKeys)),
  };
}

function plainTrackOf(
  track: TrackModel,
  keys: readonly KeySignature[],
  songKeys: readonly KeySignature[],
): TrackModel {
  const ownKeys = track.isPercussion || isSameValue(keys, songKeys) ? [] : changesOf(keys, undefined);
  const ringing = trackKind(track) === "strings" ? withoutCommonLetRing(track.bars) : undefined;
  return compact<TrackModel>({
    ...track,
    color: track.color?.toLowerCase(),
    autoLetRing: ringing ? true : track.autoLetRing,
    bars: (ringing ?? track.bars).map((bar, index) =>
      compact<BarModel>({ ...bar, keySignature: ownKeys[index] }),
    ),
  });
}

/** Each value that differs from the one before it; undefined for the others. */
const changesOf = <Value>(
  values: readonly Value[],
  initial: Value | undefined,
): readonly (Value | undefined)[] =>
  values.map((value, index) =>
    isSameValue(value, index === 0 ? initial : values[index - 1]) ? undefined : value,
  );
