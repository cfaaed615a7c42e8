import { isSameList, type MasterBarModel } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { line, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import type { MasterBarContext } from "../types/context.ts";
import { AboveBand, type MeasureMark } from "../types/marks.ts";
import { bandLine } from "./bands.ts";

const PLACE = { side: "above", band: AboveBand.volta } as const;

/** The bracket of an alternate ending over one bar. */
export const volta: MeasureMark = (_, { masterBar }, metrics) => {
  const layout = measureVolta(masterBar.context, metrics);
  return (
    layout && {
      bands: [{ ...PLACE, height: layout.height }],
      emit: (scene) => emitVolta(layout, scene),
    }
  );
};

/**
 * The endings to which each bar belongs. One that is written over its first bar alone runs to its repeat sign, as it is
 * played; a last ending without such a sign stays as it is written.
 */
export function resolveEndings(masterBars: readonly MasterBarModel[]): readonly Endings[] {
  const endings = masterBars.map((bar) => bar.alternateEndings);
  for (const [first, { alternateEndings }] of masterBars.entries()) {
    if (!hasEndings(alternateEndings)) continue;
    let last = first;
    const isWithin = (bar: MasterBarModel | undefined) =>
      bar !== undefined && !bar.repeatStart && !hasEndings(bar.alternateEndings);
    while (!masterBars[last]!.repeatEnd && isWithin(masterBars[last + 1])) last += 1;
    if (masterBars[last]!.repeatEnd) endings.fill(alternateEndings, first, last + 1);
  }
  return endings;
}

interface VoltaLayout {
  readonly openLine: boolean;
  readonly closeLine: boolean;
  readonly indent: boolean;
  readonly text: string;
  readonly height: number;
}

type Endings = readonly number[] | undefined;

const hasEndings = (endings: Endings): endings is readonly number[] =>
  endings !== undefined && endings.length > 0;

/** Null for a bar that belongs to no ending. */
export function measureVolta(
  bar: Pick<
    MasterBarContext,
    "alternateEndings" | "previousAlternateEndings" | "nextAlternateEndings" | "repeatCount"
  >,
  metrics: EngraveMetrics,
): VoltaLayout | null {
  const { alternateEndings: endings, previousAlternateEndings: previous } = bar;
  if (!hasEndings(endings)) return null;
  const openLine = !isSameList(endings, previous);
  return {
    openLine,
    closeLine: bar.repeatCount > 0 || !isSameList(endings, bar.nextAlternateEndings),
    indent: openLine && hasEndings(previous),
    text: endings.map((ending) => `${ending}. `).join(""),
    height: metrics.voltaTextSize + 2 * metrics.voltaPadding,
  };
}

function emitVolta(
  { openLine, closeLine, indent, text: name, height }: VoltaLayout,
  { bar, staff, metrics, pxPerSpace }: StaffBarScene,
): readonly Primitive[] {
  const padding = metrics.voltaPadding * pxPerSpace;
  const size = metrics.voltaTextSize * pxPerSpace;
  const thickness = metrics.voltaLineThickness * pxPerSpace;
  const left = bar.x + (indent ? padding : 0);
  const right = bar.x + bar.width;
  const edge = bandLine(staff, PLACE, 0);
  const top = edge - height * pxPerSpace;
  const bottom = edge - padding;
  const primitives: Primitive[] = [line(left, top, right, top, thickness)];
  if (openLine) {
    primitives.push(
      line(left, top, left, bottom, thickness),
      text(name, left + padding, top + padding + size / 2, size),
    );
  }
  if (closeLine) primitives.push(line(right, top, right, bottom, thickness));
  return primitives;
}
