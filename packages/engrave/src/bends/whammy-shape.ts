import type { EngraveMetrics } from "../metrics.ts";
import type { RenderPoint, WhammyGraph } from "../types/bends.ts";
import { whammyValueText } from "./values.ts";

interface WhammyStroke {
  readonly from: RenderPoint;
  readonly to: RenderPoint;
}

interface WhammyLabel extends RenderPoint {
  readonly text: string;
}

interface WhammyShape {
  readonly strokes: readonly WhammyStroke[];
  readonly labels: readonly WhammyLabel[];
}

/** The strokes of a whammy from the value at which its beat is entered, and the values written at their ends. */
export function whammyShape({ points, enter }: Pick<WhammyGraph, "points" | "enter">): WhammyShape {
  const first = points[0]!;
  const path = first.value === enter ? points : [{ offset: first.offset, value: enter }, ...points];
  const strokes = path.slice(1).map((to, index) => ({ from: path[index]!, to }));
  const labels: WhammyLabel[] = [];
  for (const { from, to } of strokes) {
    const text = from.value === to.value ? "" : whammyValueText(to.value);
    // Beside a vertical stroke there is room at its upper end only.
    const value = from.offset === to.offset ? Math.max(from.value, to.value) : to.value;
    if (text) labels.push({ offset: to.offset, value, text });
  }
  return { strokes, labels };
}

/** How far a value is drawn from the zero line, in staff spaces; upwards is positive. */
export function whammyHeight(value: number, metrics: EngraveMetrics): number {
  if (value === 0) return 0;
  const doublings = Math.log2(Math.max(Math.abs(value), 1) / 2);
  return Math.sign(value) * (metrics.whammyBaseHeight + doublings * metrics.whammyHeightPerDoubling);
}

/** How far a whammy goes below and above its zero line with its labels, in staff spaces. */
export function whammyGraphExtent(
  whammy: Pick<WhammyGraph, "points" | "enter">,
  metrics: EngraveMetrics,
): { readonly dip: number; readonly rise: number } {
  const { strokes, labels } = whammyShape(whammy);
  const heights = strokes.flatMap(({ from, to }) => [
    whammyHeight(from.value, metrics),
    whammyHeight(to.value, metrics),
  ]);
  const labelTops = labels.map(
    ({ value }) => whammyHeight(value, metrics) + metrics.whammyLabelPadding + metrics.effectTextSize,
  );
  return { dip: Math.max(0, -Math.min(0, ...heights)), rise: Math.max(0, ...heights, ...labelTops) };
}
