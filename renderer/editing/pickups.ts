import {
  contentTicks,
  createRestBar,
  createRestBeat,
  editedBars,
  isExemptBar,
  isPickup,
  isPlainRest,
  isSilent,
  isSilentBar,
  isWholeRest,
  mapList,
  restsToFillBar,
  type SongModel,
  updateBar,
  updateVoice,
  type VoiceModel,
  voiceTotalTicks,
} from "@quavrelle/model";
import { fitBeats } from "./fit-beats.ts";
import { withoutRestsBehind } from "./rests.ts";

/**
 * A pickup is as long as the longest voice of all tracks. One that was silent there gets no longer than that, so that the
 * next bar comes when it did. Where all were silent, the pickup ends with the first notes. The very same song when all fit.
 */
export const fitPickups = (before: SongModel, after: SongModel): SongModel =>
  after.tracks.reduce((song, _, trackIndex) => {
    const edited = editedBars(before, after, {}, trackIndex);
    return edited.reduce((fitted, { barIndex, old }) => {
      const masterBar = after.masterBars[barIndex];
      if (!isExemptBar(masterBar)) return fitted;
      // Music that goes on in the next bar keeps the time between.
      if (isPickup(masterBar) && edited.length === 1 && isSilentBar(before, barIndex))
        return endWithNotes(fitted, barIndex);
      return updateBar(fitted, { trackIndex, barIndex }, (bar) =>
        mapList(bar, "voices", (voice, voiceIndex) => {
          const wasSilent = isSilent(old?.voices[voiceIndex] ?? { beats: [] });
          if (!wasSilent || isWholeRest(voice)) return voice;
          const others = updateVoice(before, { trackIndex, barIndex, voiceIndex }, () => ({ beats: [] }));
          // Alone it may be as long as it likes.
          if (contentTicks(others, barIndex) === undefined) return voice;
          return shortened(voice, contentTicks(before, barIndex)!);
        }),
      );
    }, song);
  }, after);

/**
 * The song with a bar that ends with its last note, in whichever track that is: the rests behind it go, and who plays nothing
 * there is silent for the whole bar. The very same song while all are silent.
 */
export function endWithNotes(song: SongModel, barIndex: number): SongModel {
  const voices = song.tracks.flatMap(({ bars }) => bars[barIndex]?.voices ?? []);
  const sounding = voices.filter((voice) => !isSilent(voice));
  const end = Math.max(
    0,
    ...sounding.map(({ beats }) => voiceTotalTicks({ beats: withoutRestsBehind(beats) })),
  );
  if (end === 0) return song;
  return song.tracks.reduce(
    (fitted, _, trackIndex) =>
      updateBar(fitted, { trackIndex, barIndex }, (bar) =>
        mapList(bar, "voices", (voice) => {
          if (!isSilent(voice)) return shortened(voice, end);
          const isKept = voice.beats.length === 0 || isWholeRest(voice) || !voice.beats.every(isPlainRest);
          return isKept ? voice : createRestBar().voices[0]!;
        }),
      ),
    song,
  );
}

/** The very same voice when no rests stand behind its notes. */
function endedWithNotes(voice: VoiceModel): VoiceModel {
  const beats = withoutRestsBehind(voice.beats);
  return beats.length < voice.beats.length ? { ...voice, beats } : voice;
}

/** The voice with as many of its beats as fit, and rests for what is left; where notes would be lost, it ends with these. */
function shortened(voice: VoiceModel, ticks: number): VoiceModel {
  const { head, tail } = fitBeats(voice.beats, ticks);
  if (tail.length === 0) return voice;
  if (tail.some(({ notes }) => notes.some((note) => !note.tiedToPrevious))) return endedWithNotes(voice);
  const rests = restsToFillBar(voiceTotalTicks({ beats: head }) - ticks);
  return { ...voice, beats: [...head, ...rests.map(createRestBeat)] };
}
