import {
  type BeatModel,
  barCapacities,
  createRestBar,
  fillStatus,
  isSameValue,
  mapList,
  type SongModel,
  type VoiceModel,
  voiceTotalTicks,
} from "@quavrelle/model";

/** A bar in which nobody has written yet stays full when its time signature changes. The very same song without such. */
export function refillRestBars(before: SongModel, after: SongModel): SongModel {
  const oldCapacities = barCapacities(before);
  const capacities = barCapacities(after);
  return mapList(after, "tracks", (track) =>
    mapList(track, "bars", (bar, barIndex) => {
      const old = oldCapacities[barIndex];
      const capacity = capacities[barIndex];
      if (old === undefined || capacity === undefined || old === capacity) return bar;
      return mapList(bar, "voices", (voice) =>
        isFullOfRests(voice, old) ? { ...voice, ...createRestBar(capacity).voices[0] } : voice,
      );
    }),
  );
}

const isFullOfRests = (voice: VoiceModel, capacity: number): boolean =>
  voice.beats.every(isBareRest) && fillStatus(voiceTotalTicks(voice), capacity) === null;

/** Whether it holds nothing that a new rest would lose: no text, no chord. */
const isBareRest = ({ duration: _, dots: __, ...others }: BeatModel): boolean =>
  isSameValue(others, { isRest: true, notes: [] });
