import { isSameList } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { line, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { MasterBarContext } from "../types/context.ts";
import { AboveBand, type VoltaLayout } from "../types/marks.ts";
import { bandLine } from "./bands.ts";

type Endings = readonly number[] | undefined;

const hasEndings = (endings: Endings): endings is readonly number[] =>
  endings !== undefined && endings.length > 0;

/** The bracket of an alternate ending over one bar; null for a bar that belongs to none. */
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

/** The bracket of an alternate ending over one bar. */
export function emitVolta(
  volta: VoltaLayout | null,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!volta) return [];
  const padding = metrics.voltaPadding * pxPerSpace;
  const size = metrics.voltaTextSize * pxPerSpace;
  const thickness = metrics.voltaLineThickness * pxPerSpace;
  const left = bar.x + (volta.indent ? padding : 0);
  const right = bar.x + bar.width;
  const edge = bandLine(staff, { side: "above", band: AboveBand.volta }, 0);
  const top = edge - volta.height * pxPerSpace;
  const bottom = edge - padding;
  const primitives: Primitive[] = [line(left, top, right, top, thickness)];
  if (volta.openLine) {
    primitives.push(
      line(left, top, left, bottom, thickness),
      text(volta.text, left + padding, top + padding + size / 2, size),
    );
  }
  if (volta.closeLine) primitives.push(line(right, top, right, bottom, thickness));
  return primitives;
}
