import {
  type BarModel,
  type BeatModel,
  type EditState,
  mapList,
  normalizeRange,
  replaceAt,
  type SongModel,
  updateTrack,
  type VoiceModel,
} from "@quavrelle/model";

/** The bar with other beats in one voice. Voices that are missing up to it are added without beats. */
export function withVoiceBeats(bar: BarModel, voiceIndex: number, beats: readonly BeatModel[]): BarModel {
  const voices = [...bar.voices];
  while (voices.length <= voiceIndex) voices.push({ beats: [] });
  voices[voiceIndex] = { ...voices[voiceIndex], beats };
  return { ...bar, voices };
}

/**
 * Changes the selected voice bar by bar, in one pass however many they are. `change` hears which of the
 * bar's beats are selected, and returns the very same voice where it has nothing to do.
 */
export function updateVoicesInRange(
  { model, selection }: EditState,
  change: (voice: VoiceModel, first: number, last: number) => VoiceModel,
): SongModel {
  const range = normalizeRange(selection);
  const { trackIndex, voiceIndex, startBarIndex, endBarIndex } = range;
  return updateTrack(model, trackIndex, (track) =>
    mapList(track, "bars", (bar, barIndex) => {
      const voice = bar.voices[voiceIndex];
      if (!voice || barIndex < startBarIndex || barIndex > endBarIndex) return bar;
      const first = barIndex === startBarIndex ? range.startBeatIndex : 0;
      const last = barIndex === endBarIndex ? range.endBeatIndex : voice.beats.length - 1;
      const changed = change(voice, first, last);
      return changed === voice ? bar : { ...bar, voices: replaceAt(bar.voices, voiceIndex, changed) };
    }),
  );
}
