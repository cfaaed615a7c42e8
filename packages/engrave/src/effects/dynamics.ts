import type { BarModel, Dynamics } from "@quavrelle/model";
import { beatStarts } from "../rhythm/ticks.ts";

export interface DynamicsMark {
  readonly voiceIndex: number;
  readonly beatIndex: number;
  readonly level: Dynamics;
}

/** The levels that a bar writes: where a voice changes, and once where several voices change alike. */
export function shownDynamics(
  bar: BarModel,
  previous: readonly (Dynamics | undefined)[] | undefined,
): readonly DynamicsMark[] {
  const marks: DynamicsMark[] = [];
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    let level = previous?.[voiceIndex];
    for (const [beatIndex, beat] of beats.entries()) {
      if (beat.isRest || !beat.dynamics || beat.dynamics === level) continue;
      level = beat.dynamics;
      marks.push({ voiceIndex, beatIndex, level });
    }
  }
  if (marks.length < 2) return marks;
  const starts = bar.voices.map(beatStarts);
  const tickOf = (mark: DynamicsMark) => starts[mark.voiceIndex]![mark.beatIndex]!;
  marks.sort((a, b) => tickOf(a) - tickOf(b) || a.voiceIndex - b.voiceIndex);
  return marks.filter((mark, index) => mark.level !== marks[index - 1]?.level);
}
