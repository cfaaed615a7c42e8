import { type BeatModel, DYNAMICS } from "@quavrelle/model";
import type { PlacedBeat } from "./placed-notes.ts";

/**
 * How loud each beat of a line is played, as a place in `DYNAMICS`. Along a hairpin the beats come nearer and nearer
 * to the dynamics behind it, or to the next ones when the score names none that fit.
 */
export function dynamicLevels(line: readonly PlacedBeat[]): readonly number[] {
  const levels = line.map(({ beat }) => writtenLevel(beat));
  for (let first = 0, end: number; first < line.length; first = end) {
    const { crescendo } = line[first]!.beat;
    end = first + 1;
    if (!crescendo) continue;
    while (end < line.length && isInHairpin(line[end]!, crescendo)) end += 1;
    const from = levels[first]!;
    const direction = crescendo === "crescendo" ? 1 : -1;
    const behind = line.slice(end, end + 1).find(({ beat }) => !beat.isRest);
    const change = behind ? writtenLevel(behind.beat) - from : 0;
    const goal = change * direction > 0 ? change : direction;
    const start = line[first]!.startTick;
    const last = line[end - 1]!;
    const ticks = Math.max(1, last.startTick + last.playTicks - start);
    for (let index = first; index < end; index += 1) {
      // Dynamics of its own inside the hairpin hold.
      if (levels[index] === from) levels[index] = from + (goal * (line[index]!.startTick - start)) / ticks;
    }
  }
  return levels;
}

const writtenLevel = ({ dynamics = "f" }: BeatModel): number => DYNAMICS.indexOf(dynamics);

/** Grace notes belong to the beat that they lead to. */
const isInHairpin = ({ beat, address }: PlacedBeat, crescendo: BeatModel["crescendo"]): boolean =>
  beat.crescendo === crescendo || address.isGrace === true;
