import { type BeatAddress, type SongModel, voiceAt } from "@quavrelle/model";
import { createBeatTimes } from "./build-document.ts";
import type { BarInstance, SongPerformance } from "./song-performance.ts";

/** The beats from one to another, with both. */
interface Loop {
  readonly start: BeatAddress;
  readonly end: BeatAddress;
}

/**
 * Says when a loop is played, in seconds: the first time that the music gets from its start to its end without leaving it, with
 * all repeats on that way. Where it always leaves it, as between two endings, the time with the fewest other bars. Null when the
 * music never gets there.
 */
export function createLoopTimes(
  song: SongModel,
  performance: SongPerformance,
): (loop: Loop) => { readonly start: number; readonly end: number } | null {
  const timesOf = createBeatTimes(song, performance);
  return (loop) => {
    const { from, to } = wayThrough(song, performance.instances, loop);
    const first = from && timesOf(loop.start, from);
    const last = to && timesOf(loop.end, to);
    return first && last ? { start: first.start, end: last.end } : null;
  };
}

interface Way {
  /** The loop's first and last bar, as they are played; none when there is no way. */
  readonly from?: BarInstance;
  readonly to?: BarInstance;
  /** How many bars outside the loop are played between them. */
  readonly others: number;
}

function wayThrough(song: SongModel, instances: readonly BarInstance[], { start, end }: Loop): Way {
  // Whoever selects a part of a bar doesn't want to hear the rest of it before a repeat.
  const hasWholeFirstBar = start.beatIndex === 0;
  const hasWholeLastBar = end.beatIndex + 1 >= (voiceAt(song, end)?.beats.length ?? 0);
  let best: Way = { others: Number.POSITIVE_INFINITY };
  let way = best;
  for (const bar of instances) {
    const { barIndex } = bar;
    if (barIndex < start.barIndex || barIndex > end.barIndex) way = { ...way, others: way.others + 1 };
    // While the music hasn't left the loop, its first bar comes again as a repeat.
    const isStart = barIndex === start.barIndex && (way.others > 0 || !hasWholeFirstBar);
    if (isStart) way = { from: bar, others: 0 };
    if (barIndex !== end.barIndex || !way.from) continue;
    const isRepeat = hasWholeLastBar && way.from === best.from && way.others === best.others;
    if (isRepeat || way.others < best.others) best = { ...way, to: bar };
  }
  return best;
}
