import type { BarSpan, SystemSpan } from "../types/effects.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";

/** The runs of held techniques that one staff shows in a system, joined across its bars. */
export function resolveSystemSpans(
  _bars: readonly MeasuredBar[],
  _firstBar: number,
  _lastBar: number,
): readonly SystemSpan[] {
  return [];
}

const runKey = ({ kind, variant, voiceIndex }: BarSpan) => `${kind}:${variant}:${voiceIndex}`;

/** What spans cross the edges of a system, as a text by which a cached system is known to be out of date. */
export function systemSpannerKey(
  measurements: readonly (readonly MeasuredBar[])[],
  firstBar: number,
  lastBar: number,
): string {
  const entries: string[] = [];
  for (const [staff, bars] of measurements.entries()) {
    const before = bars[firstBar - 1]?.spanners.spans.filter((span) => span.toBarEnd) ?? [];
    const after = bars[lastBar + 1]?.spanners.spans.filter((span) => span.fromBarStart) ?? [];
    if (before.length === 0 && after.length === 0) continue;
    entries.push(`${staff}<${before.map(runKey).join(",")}>${after.map(runKey).join(",")}`);
  }
  return entries.join("|");
}
