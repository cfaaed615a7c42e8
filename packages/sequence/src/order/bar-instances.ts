import type { SongModel } from "@quavrelle/model";
import type { BarGeometry } from "../time/bar-geometry.ts";
import { Jumps } from "./jumps.ts";
import { buildRepeatGroups, type RepeatGroup } from "./repeat-groups.ts";

/** A bar, one of the times that it is played. */
export interface BarInstance {
  readonly barIndex: number;
  /** On the axis of what is played. */
  readonly startTick: number;
}

/** More is taken for a song that never ends. */
const MAX_BARS = 100_000;

/** A repeated passage while it is played. */
class RepeatFrame {
  readonly #group: RepeatGroup;
  /** How often each closing sign led back. */
  readonly #returns: number[];
  /** How often any did. */
  #pass: number;
  /** The endings that the bars now belong to: unmarked bars stay in those of the bar before. */
  #endings: readonly number[] = [];

  constructor(group: RepeatGroup, pass = 0) {
    this.#group = group;
    this.#returns = group.closings.map(() => 0);
    this.#pass = pass;
  }

  /** Whether the bar is played this time. The bars behind the last closing sign always are. */
  plays(barIndex: number, ownEndings: readonly number[] = []): boolean {
    if (ownEndings.length > 0) this.#endings = ownEndings;
    const isBehind = barIndex > (this.#group.closings.at(-1) ?? -1);
    return isBehind || this.#endings.length === 0 || this.#endings.includes(this.#pass + 1);
  }

  /** Whether the bar's closing sign, for `count` times in all, leads back once more. */
  repeats(barIndex: number, count: number): boolean {
    const returns = this.#returns[this.#group.closings.indexOf(barIndex)];
    if (returns === undefined || returns + 1 >= count) return false;
    const { maxAlternateEnding } = this.#group;
    return maxAlternateEnding === 0 || this.#pass + 1 < maxAlternateEnding;
  }

  /** Back to the opening bar. Without endings, the closing signs before this one count anew. */
  goBack(barIndex: number): void {
    const closing = this.#group.closings.indexOf(barIndex);
    this.#returns[closing]! += 1;
    if (this.#group.maxAlternateEnding === 0) this.#returns.fill(0, 0, closing);
    this.#pass += 1;
    this.#endings = [];
  }
}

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
    if (frame && !frame.plays(barIndex, alternateEndings)) {
      barIndex += 1;
      continue;
    }
    instances.push({ barIndex, startTick });
    startTick += geometry.durationTicks[barIndex]!;

    isRepeating = frame !== undefined && repeatEnd !== undefined && frame.repeats(barIndex, repeatEnd.count);
    const jump = jumps.after(barIndex, isRepeating);
    if (jump) {
      isRepeating = false;
      if (jump.resetsRepeats) frames.clear();
      barIndex = jump.barIndex;
      const target = groups[barIndex];
      // Entered in its middle, a passage with endings goes on to its last one, or to that of the bar itself.
      if (target?.maxAlternateEnding && !frames.has(target)) {
        const ending = masterBars[barIndex]?.alternateEndings?.[0] ?? target.maxAlternateEnding;
        frames.set(target, new RepeatFrame(target, ending - 1));
      }
    } else if (isRepeating) {
      frame!.goBack(barIndex);
      barIndex = group.opening;
    } else barIndex += 1;
  }
  return instances;
}
