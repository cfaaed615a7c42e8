import type { MasterBarModel } from "@quavrelle/model";

/** A repeated passage: from its opening bar on, with one or more closing signs that lead back there. */
export interface RepeatGroup {
  readonly opening: number;
  /** The bars with its closing signs, ascending; empty when nothing repeats. */
  readonly closings: readonly number[];
  /** The last bar marked with each of its endings, the first ending first; empty when it has none. */
  readonly endings: readonly number[];
}

interface OpenGroup extends RepeatGroup {
  readonly closings: number[];
  readonly endings: number[];
}

/**
 * The passage that each bar belongs to. Bars go on in a passage after its closing sign, since its last ending
 * and further closing signs follow there; but an inner passage ends at its sign, or after the endings that
 * follow it and go on counting.
 */
export function buildRepeatGroups(masterBars: readonly MasterBarModel[]): readonly RepeatGroup[] {
  const newGroup = (opening: number): OpenGroup => ({ opening, closings: [], endings: [] });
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
    for (const ending of alternateEndings) group.endings[ending - 1] = barIndex;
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

const goesOnCounting = ({ endings }: RepeatGroup, ending: number): boolean =>
  endings.length > 0 && ending > endings.length;
