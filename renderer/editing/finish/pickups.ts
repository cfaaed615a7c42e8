import {
  type BeatModel,
  contentTicks,
  createRestBeat,
  editedBars,
  isExemptBar,
  isWholeRest,
  mapList,
  restsToFillBar,
  type SongModel,
  updateBar,
  updateVoice,
  voiceTotalTicks,
} from "@quavrelle/model";
import { fitBeats } from "./reflow.ts";

/**
 * A pickup is as long as the longest voice of all tracks. One that was silent there gets no longer than that, so that the
 * next bar comes when it did. The very same song when all fit.
 */
export const fitPickups = (before: SongModel, after: SongModel): SongModel =>
  after.tracks.reduce((song, _, trackIndex) => {
    const pickups = editedBars(before, after, {}, trackIndex).filter(({ barIndex }) =>
      isExemptBar(after.masterBars[barIndex]),
    );
    return pickups.reduce(
      (fitted, { barIndex, old }) =>
        updateBar(fitted, { trackIndex, barIndex }, (bar) =>
          mapList(bar, "voices", (voice, voiceIndex) => {
            const wasSilent = old?.voices[voiceIndex]?.beats.every(({ isRest }) => isRest) ?? true;
            if (!wasSilent || isWholeRest(voice)) return voice;
            const others = updateVoice(before, { trackIndex, barIndex, voiceIndex }, () => ({ beats: [] }));
            // Alone it may be as long as it likes.
            if (contentTicks(others, barIndex) === undefined) return voice;
            const beats = shortened(voice.beats, contentTicks(before, barIndex)!);
            return beats === voice.beats ? voice : { ...voice, beats };
          }),
        ),
      song,
    );
  }, after);

/** As many of the beats as fit, and rests for what is left; all of them when notes would be lost. */
function shortened(beats: readonly BeatModel[], ticks: number): readonly BeatModel[] {
  const { head, tail } = fitBeats(beats, ticks);
  if (tail.length === 0 || tail.some(({ notes }) => notes.some((note) => !note.tiedToPrevious))) return beats;
  const rests = restsToFillBar(voiceTotalTicks({ beats: head }) - ticks);
  return [...head, ...rests.map(createRestBeat)];
}
