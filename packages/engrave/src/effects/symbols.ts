import type { BarModel } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW } from "../system/bands.ts";
import type { BarEffects } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";

const NO_EFFECTS: BarEffects = { bands: [], marks: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

/** The symbols and marks that stand at single beats: dynamics, pick strokes, ornaments, strums ... */
export function measureBarEffects(
  _bar: BarModel,
  _context: EffectContext,
  _metrics: EngraveMetrics,
): BarEffects {
  return NO_EFFECTS;
}
