import {
  type BarModel,
  type BeatModel,
  compact,
  DEFAULT_KEY_SIGNATURE,
  DEFAULT_TIME_SIGNATURE,
  isSameValue,
  type KeySignature,
  type MasterBarModel,
  mapBeats,
  mapRecords,
  type NoteModel,
  resolveTimeSignatures,
  type SongModel,
  type TrackModel,
  trackKind,
} from "@quavrelle/model";
import { withoutCommonLetRing } from "../import/bars.ts";
import { keyTrackOf, trackKeys } from "./track-keys.ts";
import { plainCurve } from "./writers/curves.ts";

/**
 * The same music in few words, to find out whether two songs differ in more than how they put it: signatures stand
 * only where they change, tracks have keys of their own only when these are not the song's, a track all of whose
 * notes ring says so once, and curves end where they are reached.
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
      compact<BarModel>({ ...mapBeats(bar, plainBeatOf), keySignature: ownKeys[index] }),
    ),
  });
}

function plainBeatOf(beat: BeatModel): BeatModel {
  const { whammy } = beat;
  const notes = mapRecords(beat.notes, plainNoteOf);
  const points = whammy && plainCurve(whammy.points, ({ value }) => value);
  if (notes === beat.notes && points === whammy?.points) return beat;
  return compact<BeatModel>({ ...beat, notes, whammy: whammy && { ...whammy, points: points! } });
}

function plainNoteOf(note: NoteModel): NoteModel {
  if (!note.bend) return note;
  const points = plainCurve(note.bend.points, ({ quarterTones }) => quarterTones);
  return points === note.bend.points ? note : { ...note, bend: { ...note.bend, points } };
}

/** Each value that differs from the one before it; undefined for the others. */
const changesOf = <Value>(
  values: readonly Value[],
  initial: Value | undefined,
): readonly (Value | undefined)[] =>
  values.map((value, index) =>
    isSameValue(value, index === 0 ? initial : values[index - 1]) ? undefined : value,
  );
