import type { EngraveMetrics } from "../options.ts";
import type { ColumnCell } from "../types/columns.ts";

/** The room that a cell needs for the small heads that follow a whammy; 0 without them. */
export function whammyHelperSpan(_cell: ColumnCell, _metrics: EngraveMetrics): number {
  return 0;
}
