import type { Primitive } from "@quavrelle/paint";
import { dashedRun, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { bandTextY } from "./band-line.ts";
import { tempoLine } from "./tempo.ts";

/** What a tempo mark covers. Pixels. */
interface MarkBox {
  /** Fraction of the bar. */
  readonly position: number;
  readonly left: number;
  readonly right: number;
}

/**
 * The dashes of gradual tempo changes, from the mark where each begins to the one where it ends. Before
 * `leastX` stand the tempo marks of earlier bars.
 */
export function emitRamps(
  bar: AlignedBar,
  marks: readonly MarkBox[],
  leastX: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const { ramps } = bar.ornaments.tempo;
  if (ramps.length === 0) return [];
  const textSize = metrics.tempoTextSize * pxPerSpace;
  const textY = bandTextY(tempoLine(staff, metrics, pxPerSpace), textSize);
  const xAt = (position: number) => bar.contentX + position * bar.contentWidth;
  const dash = metrics.spannerDashLength * pxPerSpace;
  const gap = metrics.spannerDashGap * pxPerSpace;
  const thickness = metrics.spannerLineThickness * pxPerSpace;
  return ramps.flatMap(({ from, to, markIndex, word, wordWidth, continues }) => {
    const x = (markIndex === undefined ? undefined : marks[markIndex]?.right) ?? Math.max(xAt(from), leastX);
    const lineX = x + wordWidth * pxPerSpace + gap / 2;
    const endMark = marks.findLast((mark) => mark.position === to);
    const endX = continues ? bar.contentX + bar.contentWidth : (endMark?.left ?? xAt(to)) - gap;
    const words = word ? [text(word, x, textY, textSize)] : [];
    return [...words, ...dashedRun(lineX, endX, textY, { dash, gap, thickness })];
  });
}
