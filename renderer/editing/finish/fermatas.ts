import {
  type BeatAddress,
  beatStarts,
  type Fermata,
  isSameValue,
  mapList,
  placeAfter,
  type SongModel,
  sameAddress,
  withField,
} from "@quavrelle/model";
import type { Edited } from "../track-change.ts";

/**
 * Fermatas stand at a moment of the bar, for all tracks. Where an edit moves the beats that began there, such as those
 * behind a deleted one, theirs goes with them, unless others still begin at that moment. One that lost its beat waits for
 * the next, and goes when a note is held over its moment instead.
 */
export function keepFermatas(before: SongModel, { model, change = {} }: Edited): SongModel {
  if (change.bars || change.tracks) return model;
  return mapList(model, "masterBars", (masterBar, barIndex) => {
    const { fermata } = masterBar;
    if (!fermata || before.masterBars[barIndex] !== masterBar) return masterBar;
    const isEdited = model.tracks.some(
      ({ bars }, trackIndex) => bars[barIndex] !== before.tracks[trackIndex]?.bars[barIndex],
    );
    if (!isEdited) return masterBar;
    const old = beatsOf(before, barIndex).map((beat) => placeAfter(change, beat));
    const now = beatsOf(model, barIndex);
    const moved = fermata.flatMap((each) => fermataAfter(each, old, now));
    if (isSameValue(moved, fermata)) return masterBar;
    const byOffset = new Map(moved.map((each) => [each.offset, each]));
    const kept = [...byOffset.values()].sort((a, b) => a.offset - b.offset);
    return withField(masterBar, "fermata", kept.length > 0 ? kept : null);
  });
}

/** The old beats are at the places that they have now, with the times that they had. */
function fermataAfter(
  fermata: Fermata,
  old: readonly TimedBeat[],
  now: readonly TimedBeat[],
): readonly Fermata[] {
  const { offset } = fermata;
  const begun = old.filter(({ start }) => start === offset);
  const starts = now
    .filter((beat) => begun.some((other) => sameAddress(other, beat)))
    .map(({ start }) => start);
  if (starts.length > 0) return [{ ...fermata, offset: starts.includes(offset) ? offset : starts[0]! }];
  const isHeldOver = ({ isRest, start, end }: TimedBeat) => !isRest && start < offset && end > offset;
  const isReplaced = now.filter(isHeldOver).length > old.filter(isHeldOver).length;
  return isReplaced && now.every(({ start }) => start !== offset) ? [] : [fermata];
}

interface TimedBeat extends BeatAddress {
  readonly isRest: boolean;
  readonly start: number;
  readonly end: number;
}

const beatsOf = ({ tracks }: SongModel, barIndex: number): readonly TimedBeat[] =>
  tracks.flatMap(({ bars }, trackIndex) =>
    (bars[barIndex]?.voices ?? []).flatMap((voice, voiceIndex) => {
      const starts = beatStarts(voice);
      return voice.beats.map(({ isRest = false }, beatIndex) => ({
        trackIndex,
        barIndex,
        voiceIndex,
        beatIndex,
        isRest,
        start: starts[beatIndex]!,
        end: starts[beatIndex + 1]!,
      }));
    }),
  );
