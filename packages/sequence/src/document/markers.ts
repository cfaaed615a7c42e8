import { type BeatAddress, type SongModel, TICKS_PER_WHOLE, type TimeSignature } from "@quavrelle/model";
import type { SongPerformance } from "../performance/song-performance.ts";
import { beatTicks } from "../time/lengths.ts";
import type { BeatGridEntry, SequenceMarker } from "./sequence-document.ts";

/** The length of a metronome's beat: compound meters count dotted ones. */
export function beatUnitTicks({ numerator, denominator }: TimeSignature): number {
  const unit = TICKS_PER_WHOLE / denominator;
  return denominator >= 8 && numerator % 3 === 0 ? 3 * unit : unit;
}

/** A place for the cursor at each beat that starts in a bar, and at the bar's head, each time that it is played. */
export function markersOf(
  song: SongModel,
  { instances, geometry }: SongPerformance,
  secondsAt: (tick: number) => number,
): readonly SequenceMarker[] {
  const starts = geometry.startTicks.map((_, barIndex) => beatStartsOf(song, barIndex));
  const passes = starts.map(() => 0);
  return instances.flatMap(({ barIndex, startTick }) => {
    const length = geometry.durationTicks[barIndex]!;
    const repeatPass = passes[barIndex]!;
    passes[barIndex]! += 1;
    return starts[barIndex]!.filter(([offset]) => offset < length || offset === 0).map(
      ([offset, address]): SequenceMarker => ({
        at: secondsAt(startTick + offset),
        bar: barIndex,
        barOffset: offset === 0 ? 0 : offset / length,
        repeatPass,
        ...(address && { address }),
      }),
    );
  });
}

/** Where beats start in a bar, ascending from its head, each with the beat of the first voice that does so. */
function beatStartsOf(
  { tracks }: SongModel,
  barIndex: number,
): readonly (readonly [offset: number, address: BeatAddress | null])[] {
  const starts = new Map<number, BeatAddress | null>([[0, null]]);
  const voiceCount = Math.max(...tracks.map(({ bars }) => bars[barIndex]!.voices.length));
  for (let voiceIndex = 0; voiceIndex < voiceCount; voiceIndex += 1) {
    tracks.forEach(({ bars }, trackIndex) => {
      let offset = 0;
      bars[barIndex]!.voices[voiceIndex]?.beats.forEach((beat, beatIndex) => {
        if (!starts.get(offset)) starts.set(offset, { trackIndex, barIndex, voiceIndex, beatIndex });
        offset += beatTicks(beat);
      });
    });
  }
  return [...starts].sort(([a], [b]) => a - b);
}

/** The metronome's beats in every bar played. */
export const beatGridOf = (
  { instances, geometry }: SongPerformance,
  secondsAt: (tick: number) => number,
): readonly BeatGridEntry[] =>
  instances.flatMap(({ barIndex, startTick }) => {
    const unit = beatUnitTicks(geometry.timeSignatures[barIndex]!);
    const count = Math.ceil(geometry.durationTicks[barIndex]! / unit);
    return Array.from({ length: count }, (_, beat) => ({
      at: secondsAt(startTick + beat * unit),
      bar: barIndex,
      isDownbeat: beat === 0,
    }));
  });
