import {
  type BeatModel,
  beatStarts,
  type Fermata,
  isSameValue,
  mapList,
  type SongModel,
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
    const [old, now] = [beatsOf(before, barIndex), beatsOf(model, barIndex)];
    const moved = fermata.flatMap((each) => fermataAfter(each, old, now));
    if (isSameValue(moved, fermata)) return masterBar;
    const byOffset = new Map(moved.map((each) => [each.offset, each]));
    const kept = [...byOffset.values()].sort((a, b) => a.offset - b.offset);
    return withField(masterBar, "fermata", kept.length > 0 ? kept : null);
  });
}

function fermataAfter(
  fermata: Fermata,
  old: readonly TimedBeat[],
  now: readonly TimedBeat[],
): readonly Fermata[] {
  const { offset } = fermata;
  const beats = new Set(old.filter(({ start }) => start === offset).map(({ beat }) => beat));
  const [first, ...others] = now.filter(({ beat }) => beats.has(beat)).map(({ start }) => start);
  if (first !== undefined) return [others.includes(offset) ? fermata : { ...fermata, offset: first }];
  const isHeldOver = ({ beat, start, end }: TimedBeat) => !beat.isRest && start < offset && end > offset;
  const isReplaced = now.filter(isHeldOver).length > old.filter(isHeldOver).length;
  return isReplaced && now.every(({ start }) => start !== offset) ? [] : [fermata];
}

interface TimedBeat {
  readonly beat: BeatModel;
  readonly start: number;
  readonly end: number;
}

const beatsOf = ({ tracks }: SongModel, barIndex: number): readonly TimedBeat[] =>
  tracks
    .flatMap(({ bars }) => bars[barIndex]?.voices ?? [])
    .flatMap((voice) => {
      const starts = beatStarts(voice);
      return voice.beats.map((beat, index) => ({ beat, start: starts[index]!, end: starts[index + 1]! }));
    });
