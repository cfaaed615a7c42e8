import {
  type BeatModel,
  barCapacities,
  createRestBar,
  fillStatus,
  isSameValue,
  mapRecords,
  type SongModel,
  type VoiceModel,
  voiceTotalTicks,
} from "@quavrelle/model";

/** A bar in which nobody has written yet stays full when its time signature changes. The very same song without such. */
export function refillRestBars(before: SongModel, after: SongModel): SongModel {
  const oldCapacities = barCapacities(before);
  const capacities = barCapacities(after);
  const tracks = mapRecords(after.tracks, (track) => {
    const bars = mapRecords(track.bars, (bar, barIndex) => {
      const old = oldCapacities[barIndex];
      const capacity = capacities[barIndex];
      if (old === undefined || capacity === undefined || old === capacity) return bar;
      const voices = mapRecords(bar.voices, (voice) =>
        isFullOfRests(voice, old) ? { ...voice, ...createRestBar(capacity).voices[0] } : voice,
      );
      return voices === bar.voices ? bar : { ...bar, voices };
    });
    return bars === track.bars ? track : { ...track, bars };
  });
  return tracks === after.tracks ? after : { ...after, tracks };
}

const isFullOfRests = (voice: VoiceModel, capacity: number): boolean =>
  voice.beats.every(isBareRest) && fillStatus(voiceTotalTicks(voice), capacity) === null;

/** Whether it holds nothing that a new rest would lose: no text, no chord. */
const isBareRest = ({ duration: _, dots: __, ...others }: BeatModel): boolean =>
  isSameValue(others, { isRest: true, notes: [] });
