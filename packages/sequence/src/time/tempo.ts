import { type SongModel, TICKS_PER_QUARTER } from "@quavrelle/model";
import { leadingCount } from "../leading-count.ts";
import type { BarGeometry } from "./bar-geometry.ts";

/** Holds from its tick until the next point. */
export interface TempoPoint {
  readonly tick: number;
  readonly bpm: number;
}

/** A tick as seconds. */
export type TickToSeconds = (tick: number) => number;

const DEFAULT_TEMPO_BPM = 120;

/** The last point at or before the tick; the first one when all lie after it. */
const pointAt = <Point extends { readonly tick: number }>(
  points: readonly Point[],
  tick: number,
): Point | undefined => points[Math.max(0, leadingCount(points, (point) => point.tick <= tick) - 1)];

/** Points of one tick stay in their order: the last of them governs. */
const byTick = (points: readonly TempoPoint[]): readonly TempoPoint[] =>
  points.toSorted((a, b) => a.tick - b.tick);

/** The tempo changes written in one bar that starts at the tick. */
export const barTempos = (
  song: SongModel,
  { durationTicks }: BarGeometry,
  barIndex: number,
  startTick: number,
): readonly TempoPoint[] =>
  (song.masterBars[barIndex]?.tempoChanges ?? []).map(({ position, bpm }) => ({
    tick: startTick + durationTicks[barIndex]! * position,
    bpm,
  }));

/** The tempo at every tick of the song as it is written, in quarter notes per minute. */
export function notatedTempoAt(song: SongModel, geometry: BarGeometry): (tick: number) => number {
  const points = byTick([
    { tick: 0, bpm: song.tempoBpm },
    ...geometry.startTicks.flatMap((startTick, barIndex) => barTempos(song, geometry, barIndex, startTick)),
  ]);
  return (tick) => pointAt(points, tick)?.bpm ?? DEFAULT_TEMPO_BPM;
}

/**
 * The time of every tick. `tickShift` is how far the first sound lies before tick 0: that sound gets 0 s, as does
 * a bend that begins a little before it, and what comes before the first tempo is played at 120.
 */
export function createTickToSeconds(tempos: readonly TempoPoint[], tickShift: number): TickToSeconds {
  const shifted = byTick(tempos).map(({ tick, bpm }) => ({ tick: tick + tickShift, bpm }));
  if (!(shifted[0] && shifted[0].tick <= 0)) shifted.unshift({ tick: 0, bpm: DEFAULT_TEMPO_BPM });

  let end = { tick: shifted[0]!.tick, seconds: 0, secondsPerTick: 0 };
  const points = shifted.map(({ tick, bpm }) => {
    const seconds = end.seconds + (tick - end.tick) * end.secondsPerTick;
    end = { tick, seconds, secondsPerTick: 60 / bpm / TICKS_PER_QUARTER };
    return end;
  });
  return (tick) => {
    const shiftedTick = Math.max(0, tick + tickShift);
    const point = pointAt(points, shiftedTick)!;
    return point.seconds + (shiftedTick - point.tick) * point.secondsPerTick;
  };
}
