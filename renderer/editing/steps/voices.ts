import {
  type BarModel,
  type BeatModel,
  barCapacityTicks,
  DEFAULT_TIME_SIGNATURE,
  resolveTimeSignatures,
  type SongModel,
} from "@quavrelle/model";

/** How many ticks each bar holds. Bars past the end of the song go on in its last time signature. */
export function createCapacityResolver(song: SongModel): (barIndex: number) => number {
  const signatures = resolveTimeSignatures(song.masterBars);
  return (barIndex) => barCapacityTicks(signatures[barIndex] ?? signatures.at(-1) ?? DEFAULT_TIME_SIGNATURE);
}

/** The bar with other beats in one voice. Voices that are missing up to it are added without beats. */
export function withVoiceBeats(bar: BarModel, voiceIndex: number, beats: readonly BeatModel[]): BarModel {
  const voices = [...bar.voices];
  while (voices.length <= voiceIndex) voices.push({ beats: [] });
  voices[voiceIndex] = { ...voices[voiceIndex], beats };
  return { ...bar, voices };
}
