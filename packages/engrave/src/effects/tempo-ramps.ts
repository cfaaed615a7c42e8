import type { Primitive } from "@quavrelle/paint";
import { dashedRun, text } from "../draw.ts";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar } from "../types/aligned.ts";
import type { TempoRampLayout } from "../types/effects.ts";

/** What a tempo mark covers. Pixels. */
export interface MarkBox {
  /** Fraction of the bar. */
  readonly position: number;
  readonly left: number;
  readonly right: number;
}

/** The dashes of gradual tempo changes, from the mark where each begins to the one where it ends. */
export function emitRamps(
  ramps: readonly TempoRampLayout[],
  bar: AlignedBar,
  marks: readonly MarkBox[],
  textY: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const xAt = (position: number) => bar.contentX + position * bar.contentWidth;
  const dash = metrics.spannerDashLength * pxPerSpace;
  const gap = metrics.spannerDashGap * pxPerSpace;
  const thickness = metrics.spannerLineThickness * pxPerSpace;
  return ramps.flatMap(({ from, to, markIndex, word, wordWidth, continues }) => {
    const x = (markIndex === undefined ? undefined : marks[markIndex]?.right) ?? xAt(from);
    const lineX = x + wordWidth * pxPerSpace + gap / 2;
    const endMark = marks.findLast((mark) => mark.position === to);
    const endX = continues ? bar.contentX + bar.contentWidth : (endMark?.left ?? xAt(to)) - gap;
    const words = word ? [text(word, x, textY, metrics.tempoTextSize * pxPerSpace)] : [];
    return [...words, ...dashedRun(lineX, endX, textY, { dash, gap, thickness })];
  });
}
