/*
 * Finds the runs of beats that hold a technique and the room they need in the bands above and
 * below the staff. For each kind that the staff draws, every voice is scanned on its own; the runs
 * then raise the heights of their bands and are sorted.
 */
import type { BarModel, BeatModel } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsOnStaves } from "../staff-kinds.ts";
import { NO_BANDS_ABOVE, NO_BANDS_BELOW } from "../system/bands.ts";
import { type BarSpan, type BarSpanners, SPANNER_KINDS, type SpannerKind } from "../types/effects.ts";
import type { EffectContext } from "./context.ts";
import { raise } from "./raise.ts";
import { SPANNER_RULES, spanHeight, spannerBand } from "./spanner-kinds.ts";

const NO_SPANNERS: BarSpanners = { spans: [], above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };

type GrowingSpan = { -readonly [Field in keyof BarSpan]: BarSpan[Field] };

/** The runs of one kind in one voice: beats with the same variant. Without a variant, a beat belongs to none. */
function addRuns(
  spans: BarSpan[],
  kind: SpannerKind,
  voiceIndex: number,
  beats: readonly BeatModel[],
  autoLetRing: boolean,
): void {
  const { variantOf } = SPANNER_RULES[kind];
  let run: GrowingSpan | undefined;
  for (let beat = 0; beat < beats.length; beat += 1) {
    const variant = variantOf(beats[beat]!, autoLetRing);
    const toBarEnd = beat === beats.length - 1;
    if (variant === undefined) {
      // A beat without the technique closes the run, so the same variant after it opens a new one.
      run = undefined;
    } else if (run?.variant === variant) {
      // Changes the run already in spans: with palm mutes on beats 1 to 3, it is pushed at 1 and
      // ends up at 3.
      run.toBeat = beat;
      run.toBarEnd = toBarEnd;
    } else {
      const fromBarStart = beat === 0;
      run = { kind, variant, voiceIndex, fromBeat: beat, toBeat: beat, fromBarStart, toBarEnd };
      spans.push(run);
    }
  }
}

/**
 * Never 0 for two different runs: one kind starts at most one run at a beat of a voice.
 */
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
    if (!drawsOnStaves(SPANNER_RULES[kind].staves, context)) continue;
    bar.voices.forEach(({ beats }, voiceIndex) => {
      addRuns(spans, kind, voiceIndex, beats, context.autoLetRing);
    });
  }
  if (spans.length === 0) return NO_SPANNERS;
  // raise returns a new list when it changes one, so the shared empty bands stay as they are.
  const heights = { above: NO_BANDS_ABOVE, below: NO_BANDS_BELOW };
  for (const { kind, variant } of spans) {
    const { side, band } = spannerBand(kind, variant);
    heights[side] = raise(heights[side], band, spanHeight(kind, variant, metrics));
  }
  return { spans: spans.sort(compareSpans), ...heights };
}
