import type { EngraveMetrics } from "../metrics.ts";
import { stringLine } from "../staff-places.ts";
import type { BendFrame, BendGraph, BendPath, RenderPoint } from "../types/bends.ts";

/** On a staff with noteheads, bends rise from the top of their heads to levels above the highest of them. */
export const headBendFrame = (top: number, highest: number): BendFrame => ({
  levelBase: highest,
  zeroStart: top,
  riseStart: top,
  zeroEnd: highest,
});

/** On tablature, bends rise from their string to levels above the staff, and return to the highest string. */
export function tabBendFrame(
  { string, topString, graceIndex }: BendGraph,
  lineCount: number,
  metrics: EngraveMetrics,
): BendFrame {
  const yOf = (place: number) => stringLine(place, lineCount) * metrics.tabLineGap;
  const numberSize = metrics.tabTextSize * (graceIndex === undefined ? 1 : metrics.graceScale);
  return {
    levelBase: -metrics.bendStaffPadding,
    zeroStart: yOf(string),
    riseStart: yOf(string) - numberSize / 2,
    zeroEnd: yOf(topString),
  };
}

/**
 * The heights of a bend's points. Levels grow with the value, and neighbouring levels stay far enough apart for
 * an arrowhead.
 */
export function solveBendPath(
  points: readonly RenderPoint[],
  rise: boolean,
  frame: BendFrame,
  metrics: EngraveMetrics,
): BendPath {
  const arrow = metrics.bendArrowSize;
  const ys: number[] = [];
  let previous = rise ? { value: 0, y: frame.riseStart } : undefined;
  points.forEach(({ value }, index) => {
    let y = index === 0 ? frame.zeroStart : frame.zeroEnd;
    if (value !== 0) {
      y = frame.levelBase - value * metrics.bendHeightPerQuarterTone;
      if (previous && value === previous.value) y = previous.y;
      else if (previous && value > previous.value) y = Math.min(y, previous.y - arrow);
      else if (previous) y = Math.max(y, previous.y + arrow);
      if (points[index + 1]?.value === 0) y = Math.min(y, frame.zeroEnd - arrow);
    }
    ys.push(y);
    previous = { value, y };
  });
  return { ys, riseFrom: rise ? frame.riseStart : undefined };
}

/** The top of a bend's curve with the value written over it. */
export function bendInkTop({ ys, riseFrom }: BendPath, metrics: EngraveMetrics): number {
  const top = Math.min(...ys, riseFrom ?? Number.POSITIVE_INFINITY);
  return top - metrics.bendLabelPadding - metrics.effectTextSize;
}
