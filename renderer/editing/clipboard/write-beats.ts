import {
  type BarModel,
  type BeatAddress,
  type BeatModel,
  beatDurationTicks,
  createFollowingBar,
  createRestBeat,
  restsToFillBar,
  TICK_TOLERANCE,
  voiceTotalTicks,
} from "@quavrelle/model";
import { withVoiceBeats } from "../steps/index.ts";

type Beats = readonly BeatModel[];

interface Written {
  readonly bars: readonly BarModel[];
  /** Where the last beat went. */
  readonly barIndex: number;
  readonly beatIndex: number;
}

/**
 * Writes the beats into one voice of a track, from the given place on. Beats replace beats one for one;
 * bars of rests and empty voices take as many as they have time for; past the last bar new ones are added.
 */
export function writeBeats(
  track: readonly BarModel[],
  { voiceIndex, ...from }: Omit<BeatAddress, "trackIndex">,
  beats: Beats,
  capacityOf: (barIndex: number) => number,
): Written {
  const bars = [...track];
  const firstBarIndex = Math.min(from.barIndex, bars.length);
  let barIndex = firstBarIndex;
  let last = { barIndex, beatIndex: from.beatIndex };
  for (let done = 0; done < beats.length; barIndex += 1) {
    const capacity = capacityOf(barIndex);
    const before = bars[barIndex]?.voices[voiceIndex]?.beats ?? [];
    const start = barIndex === firstBarIndex && before.length > 0 ? from.beatIndex : 0;
    const isFree = start === 0 && before.every((beat) => beat.isRest);
    const chunk = isFree
      ? packUpToCapacity(beats, done, capacity)
      : beats.slice(done, done + Math.max(0, before.length - start));
    if (chunk.length === 0) continue;

    const voice = isFree
      ? replaceRestsByTime(before, chunk)
      : [...before.slice(0, start), ...chunk, ...before.slice(start + chunk.length)];
    const bar = bars[barIndex] ?? createFollowingBar(bars.at(-1), capacity);
    bars[barIndex] = withVoiceBeats(bar, voiceIndex, voice);
    last = { barIndex, beatIndex: start + chunk.length - 1 };
    done += chunk.length;
  }
  return { bars, ...last };
}

/** The next beats that fit the bar together; always one, however long it is. */
function packUpToCapacity(beats: Beats, start: number, capacity: number): Beats {
  let ticks = beatDurationTicks(beats[start]!);
  let end = start + 1;
  for (; end < beats.length; end += 1) {
    ticks += beatDurationTicks(beats[end]!);
    if (ticks > capacity + TICK_TOLERANCE) break;
  }
  return beats.slice(start, end);
}

/** The beats, then what they leave of the rests' time. */
function replaceRestsByTime(rests: Beats, chunk: Beats): Beats {
  const needed = voiceTotalTicks({ beats: chunk });
  let consumed = 0;
  let count = 0;
  while (count < rests.length && consumed < needed - TICK_TOLERANCE) {
    consumed += beatDurationTicks(rests[count]!);
    count += 1;
  }
  return [...chunk, ...restsToFillBar(needed - consumed).map(createRestBeat), ...rests.slice(count)];
}
