import { type KeySignature, resolveKeySignatures, type SongModel, type TrackModel } from "@quavrelle/model";

/** The track in whose keys the song speaks: drums have none. */
export const keyTrackOf = ({ tracks }: SongModel): TrackModel | undefined =>
  tracks.find(({ isPercussion }) => !isPercussion) ?? tracks[0];

/** The key in which a track is written at every bar: the song's until the track has one of its own. */
export function trackKeys({ masterBars }: SongModel, { bars }: TrackModel): readonly KeySignature[] {
  let own: KeySignature | undefined;
  return resolveKeySignatures(masterBars).map((key, barIndex) => {
    own = bars[barIndex]?.keySignature ?? own;
    return own ?? key;
  });
}
