import type { SongModel } from "@quavrelle/model";
import type { BarGeometry } from "../time/bar-geometry.ts";
import { Jumps } from "./jumps.ts";
import { RepeatFrame } from "./repeat-frame.ts";
import { buildRepeatGroups, type RepeatGroup } from "./repeat-groups.ts";

/** A bar, one of the times that it is played. */
export interface BarInstance {
  readonly barIndex: number;
  /** On the axis of what is played. */
  readonly startTick: number;
}

/** More is taken for a song that never ends. */
const MAX_BARS = 100_000;

/** The bars in the order in which they are played, with repeats, endings and jumps. Throws when it never ends. */
export function expandedBarInstances(song: SongModel, geometry: BarGeometry): readonly BarInstance[] {
  const { masterBars } = song;
  const groups = buildRepeatGroups(masterBars);
  const jumps = new Jumps(masterBars);
  const frames = new Map<RepeatGroup, RepeatFrame>();
  const instances: BarInstance[] = [];
  let startTick = 0;
  let barIndex = 0;
  let isRepeating = false;

  for (let step = 1; barIndex < masterBars.length; step += 1) {
    if (step > MAX_BARS) throw new Error(`展開が停止しない(${MAX_BARS} 小節超)`);
    const { repeatEnd, alternateEndings } = masterBars[barIndex]!;
    const group = groups[barIndex]!;
    // A passage that is entered anew, also from an outer repeat or a jump, starts with its first ending.
    if (barIndex === group.opening && !isRepeating) frames.set(group, new RepeatFrame(group));
    isRepeating = false;

    const frame = frames.get(group);
    const isPlayed = !frame || frame.plays(barIndex, alternateEndings);
    if (isPlayed) {
      instances.push({ barIndex, startTick });
      startTick += geometry.durationTicks[barIndex]!;
    }

    isRepeating = repeatEnd !== undefined && frame?.repeats(barIndex, repeatEnd.count, isPlayed) === true;
    const jump = isPlayed ? jumps.after(barIndex, isRepeating) : null;
    if (jump) {
      isRepeating = false;
      if (jump.resetsRepeats) frames.clear();
      barIndex = jump.barIndex;
      const target = groups[barIndex];
      // Entered in its middle, a passage with endings goes on to its last one, or to that of the bar itself.
      if (target?.endings.length && !frames.has(target)) {
        const ending = masterBars[barIndex]?.alternateEndings?.[0] ?? target.endings.length;
        frames.set(target, new RepeatFrame(target, ending));
      }
    } else if (isRepeating) {
      frame!.goBack(barIndex);
      barIndex = group.opening;
    } else barIndex += 1;
  }
  return instances;
}
