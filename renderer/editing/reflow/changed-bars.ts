import { type BarModel, type BeatModel, type SongModel, voiceTotalTicks } from "@quavrelle/model";

/**
 * The bars in which an edit made a voice longer or shorter, in ascending order.
 *
 * Bars are recognised by their records, so one that was inserted or removed doesn't make all bars after
 * it look edited. A bar that holds other notes in the same length is none of these.
 */
export function changedBars(
  before: SongModel,
  after: SongModel,
  trackIndex: number,
  voiceIndex: number,
): readonly number[] {
  const track = after.tracks[trackIndex];
  // A track that only moved was not edited.
  if (!track || before.tracks.includes(track)) return [];
  const oldBars = before.tracks[trackIndex]?.bars ?? [];
  const beatsOf = (bar: BarModel | undefined) => bar?.voices[voiceIndex]?.beats;

  const oldIndexOf = new Map<BarModel | readonly BeatModel[] | undefined, number>();
  oldBars.forEach((bar, index) => {
    for (const record of [bar, beatsOf(bar)]) {
      if (record && !oldIndexOf.has(record)) oldIndexOf.set(record, index);
    }
  });

  const changed: number[] = [];
  let shift = 0;
  track.bars.forEach((bar, index) => {
    const old = oldBars[index + shift];
    const beats = beatsOf(bar);
    if (old && (old === bar || (beats && beatsOf(old) === beats))) return;
    const movedFrom = oldIndexOf.get(bar) ?? oldIndexOf.get(beats);
    if (movedFrom !== undefined) shift = movedFrom - index;
    else if (lengthOf(beatsOf(old)) !== lengthOf(beats)) changed.push(index);
  });
  return changed;
}

const lengthOf = (beats: readonly BeatModel[] = []) => voiceTotalTicks({ beats });
