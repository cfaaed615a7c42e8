import type { MasterBarModel } from "@quavrelle/model";

/** A repeated passage: from its opening bar on, with one or more closing signs that lead back there. */
export interface RepeatGroup {
  readonly opening: number;
  /** The bars with its closing signs, ascending; empty when nothing repeats. */
  readonly closings: readonly number[];
  /** The highest number of its alternate endings; 0 when it has none. */
  readonly maxAlternateEnding: number;
}

interface OpenGroup extends RepeatGroup {
  readonly closings: number[];
  maxAlternateEnding: number;
}

/**
 * The passage that each bar belongs to. Bars go on in a passage after its closing sign, since its last ending
 * and further closing signs follow there; but an inner passage ends at its sign, or after the endings that
 * follow it and go on counting.
 */
export function buildRepeatGroups(masterBars: readonly MasterBarModel[]): readonly RepeatGroup[] {
  const newGroup = (opening: number): OpenGroup => ({ opening, closings: [], maxAlternateEnding: 0 });
  /** Those with an opening sign, outermost first. */
  const open: OpenGroup[] = [];
  let current = newGroup(0);
  /** An inner passage that was closed in the bar before. */
  let justClosed: OpenGroup | null = null;

  return masterBars.map(({ repeatStart, repeatEnd, alternateEndings = [] }, barIndex) => {
    if (repeatStart) {
      if (open.at(-1)?.closings.length) open.pop();
      current = newGroup(barIndex);
      open.push(current);
      justClosed = null;
    }
    const [firstEnding = 0] = alternateEndings;
    const goesOn = justClosed !== null && goesOnCounting(justClosed, firstEnding);
    const group: OpenGroup = goesOn ? justClosed! : current;
    group.maxAlternateEnding = Math.max(group.maxAlternateEnding, alternateEndings.at(-1) ?? 0);
    if (!goesOn) justClosed = null;

    if (repeatEnd) {
      group.closings.push(barIndex);
      if (group === current && open.length > 1) {
        justClosed = open.pop()!;
        current = open.at(-1)!;
      }
    }
    return group;
  });
}

const goesOnCounting = ({ maxAlternateEnding }: RepeatGroup, ending: number): boolean =>
  maxAlternateEnding > 0 && ending > maxAlternateEnding;
