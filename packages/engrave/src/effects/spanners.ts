import type { BarModel } from "@quavrelle/model";
import type { EngraveMetrics } from "../options.ts";
import { drawsOnStaves } from "../staff-kinds.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW } from "../system/bands.ts";
import { type BarSpan, type BarSpanners, SPANNER_KINDS } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";
import { raise } from "./raise.ts";
import { SPANNER_RULES, spanHeight, spannerBand } from "./spanner-kinds.ts";

const NO_SPANNERS: BarSpanners = { spans: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

/** The runs of beats with the same variant, in one voice; without a variant, a beat belongs to none. */
function runsOf(
  variants: readonly (string | undefined)[],
): Pick<BarSpan, "variant" | "fromBeat" | "toBeat">[] {
  const runs: { variant: string; fromBeat: number; toBeat: number }[] = [];
  for (const [beat, variant] of variants.entries()) {
    if (variant === undefined) continue;
    if (beat > 0 && variants[beat - 1] === variant) runs.at(-1)!.toBeat = beat;
    else runs.push({ variant, fromBeat: beat, toBeat: beat });
  }
  return runs;
}

const compareSpans = (a: BarSpan, b: BarSpan): number =>
  a.voiceIndex - b.voiceIndex || a.fromBeat - b.fromBeat || (a.kind < b.kind ? -1 : 1);

/** The techniques that are held over beats: palm mute, let ring, vibrato, hairpins ... */
export function measureBarSpanners(
  bar: BarModel,
  context: EffectContext,
  metrics: EngraveMetrics,
): BarSpanners {
  const spans: BarSpan[] = [];
  for (const kind of SPANNER_KINDS) {
    const { staves, variantOf } = SPANNER_RULES[kind];
    if (!drawsOnStaves(staves, context)) continue;
    for (const [voiceIndex, { beats }] of bar.voices.entries()) {
      const variants = beats.map((beat) => variantOf(beat, context.autoLetRing));
      for (const { variant, fromBeat, toBeat } of runsOf(variants)) {
        const fromBarStart = fromBeat === 0;
        const toBarEnd = toBeat === beats.length - 1;
        spans.push({ kind, variant, voiceIndex, fromBeat, toBeat, fromBarStart, toBarEnd });
      }
    }
  }
  if (spans.length === 0) return NO_SPANNERS;
  const heights = { above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };
  for (const { kind, variant } of spans) {
    const { side, band } = spannerBand(kind, variant);
    heights[side] = raise(heights[side], band, spanHeight(kind, variant, metrics));
  }
  return { spans: spans.sort(compareSpans), ...heights };
}
