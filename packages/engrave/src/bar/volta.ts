import type { EngraveMetrics } from "../options.ts";
import type { MasterBarContext } from "../types/context.ts";
import type { VoltaLayout } from "../types/effects.ts";

/** The bracket of an alternate ending over one bar; null for a bar that belongs to none. */
export function measureVolta(_bar: MasterBarContext, _metrics: EngraveMetrics): VoltaLayout | null {
  return null;
}
