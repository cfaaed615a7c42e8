import { type Dynamics, dynamicsAt, mapBeats, mapList, type SongModel } from "@quavrelle/model";

/*
 * In a song, a voice that has named no level yet goes with the one that leads it. In a file every beat names its own.
 */

/** The song of a file, where beats without a level are *f*: a voice says so where it would go with a softer one. */
export const withOwnLevels = (song: SongModel): SongModel =>
  withFirstLevels(song, (level, isNamed) => (isNamed || level === "f" ? undefined : "f"));

/** The song as it is read when each of its beats was written with its own level. */
export const withFileLevels = (song: SongModel): SongModel =>
  withOwnLevels(
    mapList(
      withFirstLevels(song, (level) => level),
      "tracks",
      (track) =>
        mapList(track, "bars", (bar) =>
          mapBeats(bar, (beat) => {
            const { dynamics, ...plain } = beat;
            return dynamics === "f" ? plain : beat;
          }),
        ),
    ),
  );

/**
 * Gives levels to beats that sound before their voice names any. The function is told how loud such a beat is, and
 * whether it gave one before it a level.
 */
function withFirstLevels(
  song: SongModel,
  levelFor: (level: Dynamics, isNamed: boolean) => Dynamics | undefined,
): SongModel {
  return mapList(song, "tracks", (track, trackIndex) => {
    const ownVoices = new Set<number>();
    const namedVoices = new Set<number>();
    return mapList(track, "bars", (bar, barIndex) =>
      mapList(bar, "voices", (voice, voiceIndex) =>
        mapList(voice, "beats", (beat, beatIndex) => {
          if (beat.dynamics && !beat.isRest) ownVoices.add(voiceIndex);
          if (ownVoices.has(voiceIndex) || beat.isRest) return beat;
          const level = dynamicsAt(song, { trackIndex, barIndex, voiceIndex, beatIndex });
          const dynamics = levelFor(level, namedVoices.has(voiceIndex));
          if (!dynamics) return beat;
          namedVoices.add(voiceIndex);
          return { ...beat, dynamics };
        }),
      ),
    );
  });
}
