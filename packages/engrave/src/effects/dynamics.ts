import { type BarModel, beatStarts, type Dynamics } from "@quavrelle/model";

interface DynamicsMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly level: Dynamics;
  /** Counts the voices that change at this moment before this one: their levels stand below each other. */
  readonly stack: number;
}

/**
 * The levels that a bar writes, in the order of time: where a voice changes, and once where several voices change
 * alike.
 */
export function shownDynamics(
  bar: BarModel,
  carried: readonly (Dynamics | undefined)[] | undefined,
): readonly DynamicsMark[] {
  const marks: DynamicsMark[] = [];
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    let level = carried?.[voiceIndex];
    for (const [beatIndex, beat] of beats.entries()) {
      if (beat.isRest || !beat.dynamics || beat.dynamics === level) continue;
      level = beat.dynamics;
      marks.push({ voiceIndex, beatIndex, level, stack: 0 });
    }
  }
  if (marks.length < 2) return marks;
  const starts = bar.voices.map(beatStarts);
  const tickOf = (mark: DynamicsMark) => starts[mark.voiceIndex]![mark.beatIndex]!;
  marks.sort((a, b) => tickOf(a) - tickOf(b) || a.voiceIndex - b.voiceIndex);
  const shown: DynamicsMark[] = [];
  for (const mark of marks) {
    const previous = shown.at(-1);
    if (previous?.level === mark.level) continue;
    const isTogether = previous !== undefined && tickOf(previous) === tickOf(mark);
    shown.push(isTogether ? { ...mark, stack: previous.stack + 1 } : mark);
  }
  return shown;
}
