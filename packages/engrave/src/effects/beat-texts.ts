import type { BarModel } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import { NO_BANDS_ABOVE } from "../system/bands.ts";
import type { BeatTextLayout } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";

const NO_BEAT_TEXT: BeatTextLayout = { placements: [], above: NO_BANDS_ABOVE };

/** The texts, timers, chords, lyrics and sound changes of a bar, in drawing order. */
export function measureBeatText(
  _bar: BarModel,
  _context: EffectContext,
  _metrics: EngraveMetrics,
  _isFirstBar: boolean,
): BeatTextLayout {
  return NO_BEAT_TEXT;
}
