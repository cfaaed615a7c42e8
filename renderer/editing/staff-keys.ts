import {
  type BarModel,
  type CursorPosition,
  type EditState,
  isSameValue,
  type KeySignature,
  mapList,
  resolveKeySignatures,
  resolveTrackKeys,
  type SongModel,
  staffKeyAt,
  type TrackModel,
  transposeKey,
  updateTrack,
  withField,
} from "@quavrelle/model";

/*
 * Transposing staves have keys of their own. They go with the song's key, and with the transposition.
 */

/** After an edit of the song's keys every staff with keys of its own is as far from them as it was. */
export function followSongKeys(before: SongModel, after: SongModel): SongModel {
  const old = resolveKeySignatures(before.masterBars);
  const keys = resolveKeySignatures(after.masterBars);
  return mapList(after, "tracks", (track) =>
    withKeys(track, (own, bar) => {
      const key = keys[bar]!;
      if (!own || isSameValue(old[bar], key)) return own;
      return transposed(key, 5 * (own.accidentals - old[bar]!.accidentals));
    }),
  );
}

/** After an edit of how a track is written its keys go with its notes. */
export function followTransposition(before: SongModel, after: SongModel, trackIndex: number): SongModel {
  const old = before.tracks[trackIndex]!;
  const now = after.tracks[trackIndex]!;
  if (heardAbove(old) === heardAbove(now)) return after;
  const keys = resolveKeySignatures(after.masterBars);
  // The song's keys are written as the staves without own ones write them.
  const plain = before.tracks.find((track) => track !== old && !track.isPercussion && !hasOwnKeys(track));
  const keyAt = (own: KeySignature | undefined, bar: number) =>
    own
      ? transposed(own, heardAbove(now) - heardAbove(old))
      : transposed(keys[bar]!, heardAbove(now) - heardAbove(plain ?? old));
  return updateTrack(after, trackIndex, (track) => withNeededKeys(track, keyAt, keys));
}

/** A new track with the keys that its notes are in: those of the other instruments, which may be written otherwise. */
export function withSongKeys(track: TrackModel, { masterBars, tracks }: SongModel): TrackModel {
  const others = tracks.filter((other) => !other.isPercussion);
  const other = others.find((each) => !hasOwnKeys(each)) ?? others[0];
  if (!other || track.isPercussion) return track;
  const written = resolveTrackKeys(masterBars, other);
  const keyAt = (_: unknown, bar: number) => transposed(written[bar]!, heardAbove(track) - heardAbove(other));
  return withNeededKeys(track, keyAt, resolveKeySignatures(masterBars));
}

/** The song's key where the staff under the cursor is written in this one. */
export function songKeyOf({ model, selection: { focus } }: EditState, written: KeySignature): KeySignature {
  const song = resolveKeySignatures(model.masterBars)[focus.barIndex] ?? written;
  const own = staffKeyAt(model, focus) ?? song;
  return transposed(written, 5 * (song.accidentals - own.accidentals));
}

/** The key under the cursor as it was asked for: D flat, where the way from the song's key led to seven sharps. */
export function spelledAs(written: KeySignature, model: SongModel, focus: CursorPosition): SongModel {
  const found = staffKeyAt(model, focus);
  if (isSameValue(found, written)) return model;
  return mapList(model, "tracks", (track) =>
    mapList(track, "bars", (bar, index) =>
      index >= focus.barIndex && isSameValue(bar.keySignature, found)
        ? withField(bar, "keySignature", written)
        : bar,
    ),
  );
}

/** How many semitones the notes of a staff sound above where they are written. */
const heardAbove = ({ displayTransposition = 0 }: TrackModel): number => displayTransposition;

const transposed = ({ accidentals, mode }: KeySignature, semitones: number): KeySignature => ({
  accidentals: transposeKey(accidentals, ((semitones % 12) + 12) % 12),
  mode,
});

const hasOwnKeys = ({ bars }: TrackModel): boolean => bars.some((bar) => bar.keySignature);

/** The own key in force in each bar. */
function writtenKeys(bars: readonly BarModel[]): readonly (KeySignature | undefined)[] {
  let own: KeySignature | undefined;
  return bars.map(({ keySignature }) => {
    own = keySignature ?? own;
    return own;
  });
}

/** Changes the own keys of a track: `keyAt` gets the one in force in a bar, and gives the new one. */
function withKeys(track: TrackModel, keyAt: KeyAt): TrackModel {
  const keys = writtenKeys(track.bars).map(keyAt);
  return mapList(track, "bars", (bar, index) => {
    const isSet = bar.keySignature !== undefined || !isSameValue(keys[index], keys[index - 1]);
    return withField(bar, "keySignature", isSet ? keys[index] : null);
  });
}

/** The same, unless all would be those of the song, however they are spelled: then the track needs none. */
function withNeededKeys(track: TrackModel, keyAt: KeyAt, songKeys: readonly KeySignature[]): TrackModel {
  const written = withKeys(track, keyAt);
  const isPlain = writtenKeys(written.bars).every((own, bar) => !own || hasSameNotes(own, songKeys[bar]!));
  return isPlain ? withKeys(track, () => undefined) : written;
}

/** As B major and C flat major have, however they are spelled. */
const hasSameNotes = (one: KeySignature, other: KeySignature): boolean =>
  one.mode === other.mode && (one.accidentals - other.accidentals) % 12 === 0;

type KeyAt = (own: KeySignature | undefined, bar: number) => KeySignature | undefined;
