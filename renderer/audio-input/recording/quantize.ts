import { type SongModel, TICKS_PER_QUARTER } from "@quavrelle/model";
import type { RecordingGrid } from "../../contracts/index.ts";
import type { RecordedTake, TakeOnset } from "./take-recorder.ts";

export const GRID_TICKS: Readonly<Record<RecordingGrid, number>> = {
  quarter: TICKS_PER_QUARTER,
  eighth: TICKS_PER_QUARTER / 2,
  sixteenth: TICKS_PER_QUARTER / 4,
};

/** A note on the grid, in ticks from the downbeat. */
export interface QuantizedTakeNote extends Omit<TakeOnset, "time"> {
  readonly startTick: number;
  readonly endTick: number;
}

/** In quarter notes per minute. */
export const tempoAtBarStart = (song: SongModel, barIndex: number): number =>
  song.masterBars
    .slice(0, barIndex + 1)
    .flatMap(({ tempoChanges = [] }, index) =>
      index < barIndex ? tempoChanges : tempoChanges.filter(({ position }) => position === 0),
    )
    .at(-1)?.bpm ?? song.tempoBpm;

/**
 * Moves every note to the nearest line of the grid; of several that land on one, the first stays. A note lasts until
 * the strings fall silent or the next one begins, and one step at least. What was played before the downbeat is left
 * out, unless it belongs there.
 */
export function quantizeTake(
  { onsets, silences, stoppedAt }: RecordedTake,
  { secondsPerQuarter, gridTicks }: { readonly secondsPerQuarter: number; readonly gridTicks: number },
): readonly QuantizedTakeNote[] {
  const snap = (time: number) =>
    Math.round(((time / secondsPerQuarter) * TICKS_PER_QUARTER) / gridTicks) * gridTicks + 0;
  const kept = onsets
    .toSorted((a, b) => a.time - b.time)
    .map((onset) => ({ ...onset, startTick: snap(onset.time) }))
    .filter(({ startTick }, index, all) => startTick >= 0 && all[index - 1]?.startTick !== startTick);
  return kept.map(({ time, ...note }, index) => {
    const next = kept[index + 1];
    const silence = silences.find((moment) => moment > time && (!next || moment < next.time));
    const end = silence === undefined ? (next?.startTick ?? snap(stoppedAt)) : snap(silence);
    return { ...note, endTick: Math.max(note.startTick + gridTicks, end) };
  });
}
