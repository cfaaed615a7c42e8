import { type Dynamics, dynamicsAt, mapBeats, mapList, type SongModel, withField } from "@quavrelle/model";

/*
 * In a song, a voice that has named no level yet goes with the one that leads it. In a file every beat names its own.
 */

/** The song of a file, where beats without a level are *f*: a voice says so where it would go with a softer one. */
export const withOwnLevels = (song: SongModel): SongModel =>
  withFirstLevels(song, (level, isFollowing) => (isFollowing || level === "f" ? undefined : "f"));

/** The song as it is read when each of its beats was written with its own level. */
export const withFileLevels = (song: SongModel): SongModel =>
  withOwnLevels(
    mapList(
      withFirstLevels(song, (level) => level),
      "tracks",
      (track) =>
        mapList(track, "bars", (bar) =>
          mapBeats(bar, (beat) => {
            const written = withField(beat, "chosenDynamics", null);
            return written.dynamics === "f" ? withField(written, "dynamics", null) : written;
          }),
        ),
    ),
  );

/**
 * Gives levels to beats that strike something and name none, where that doesn't make them *f*: before their voice names
 * any, and at grace notes of a tied one. The function is told how loud such a beat is, and whether an earlier one got its
 * level here, after which the others are *f*.
 */
function withFirstLevels(
  song: SongModel,
  levelFor: (level: Dynamics, isFollowing: boolean) => Dynamics | undefined,
): SongModel {
  return mapList(song, "tracks", (track, trackIndex) => {
    const ownVoices = new Set<number>();
    const namedVoices = new Set<number>();
    return mapList(track, "bars", (bar, barIndex) =>
      mapList(bar, "voices", (voice, voiceIndex) =>
        mapList(voice, "beats", (beat, beatIndex) => {
          const isTied = beat.notes.every(({ tiedToPrevious }) => tiedToPrevious);
          if (beat.isRest || (isTied && !beat.grace)) return beat;
          if (beat.dynamics) ownVoices.add(voiceIndex);
          if (beat.dynamics || (ownVoices.has(voiceIndex) && !isTied)) return beat;
          const level = dynamicsAt(song, { trackIndex, barIndex, voiceIndex, beatIndex });
          const dynamics = levelFor(level, namedVoices.has(voiceIndex) && !isTied);
          if (!dynamics) return beat;
          namedVoices.add(voiceIndex);
          return { ...beat, dynamics };
        }),
      ),
    );
  });
}
