import { isSameList } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import type { MasterBarContext } from "../types/context.ts";
import type { VoltaLayout } from "../types/effects.ts";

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
