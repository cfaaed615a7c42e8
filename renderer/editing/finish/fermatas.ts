import {
  type BarModel,
  type BeatModel,
  beatStarts,
  isSameValue,
  mapList,
  type SongModel,
  withField,
} from "@quavrelle/model";
import type { Edited } from "../track-change.ts";

/**
 * Fermatas stand at a moment of the bar, for all tracks. Where an edit moves the beats that began there, such as those
 * behind a deleted one, theirs goes with them, unless others still begin at that moment.
 */
export function keepFermatas(before: SongModel, { model, change = {} }: Edited): SongModel {
  if (change.bars || change.tracks) return model;
  return mapList(model, "masterBars", (masterBar, barIndex) => {
    const { fermata } = masterBar;
    if (!fermata || before.masterBars[barIndex] !== masterBar) return masterBar;
    const moved = fermata.map((each) => ({
      ...each,
      offset: offsetAfter(before, model, barIndex, each.offset),
    }));
    if (isSameValue(moved, fermata)) return masterBar;
    const byOffset = new Map(moved.map((each) => [each.offset, each]));
    return withField(
      masterBar,
      "fermata",
      [...byOffset.values()].sort((a, b) => a.offset - b.offset),
    );
  });
}

function offsetAfter(before: SongModel, after: SongModel, barIndex: number, offset: number): number {
  const now = before.tracks.flatMap(({ bars }, trackIndex) => {
    const starts = startsOf(after.tracks[trackIndex]?.bars[barIndex]);
    return [...startsOf(bars[barIndex])].flatMap(([beat, start]) =>
      start === offset ? (starts.get(beat) ?? []) : [],
    );
  });
  return now.includes(offset) ? offset : (now[0] ?? offset);
}

const startsOf = (bar: BarModel | undefined): ReadonlyMap<BeatModel, number> =>
  new Map(
    bar?.voices.flatMap((voice) => {
      const starts = beatStarts(voice);
      return voice.beats.map((beat, index) => [beat, starts[index]!] as const);
    }),
  );
