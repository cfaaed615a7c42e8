import type { BarModel } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW } from "../system/bands.ts";
import type { BarSpanners } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";

const NO_SPANNERS: BarSpanners = { spans: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

/** The techniques that are held over beats: palm mute, let ring, vibrato, hairpins ... */
export function measureBarSpanners(
  _bar: BarModel,
  _context: EffectContext,
  _metrics: EngraveMetrics,
): BarSpanners {
  return NO_SPANNERS;
}
