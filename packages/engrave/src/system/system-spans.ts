/*
 * Joins the held techniques of single bars into runs for one system, and builds a key from what
 * touches the system's edges. Two spans belong together when the earlier reaches its bar's end,
 * the later begins at its bar's start, and kind, variant and voice agree. Both functions look one
 * bar beyond the system, because a neighbour decides whether a run is cut or finished.
 */
import type { BarSpan, SystemSpan } from "../types/effects.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";

type Run = Pick<BarSpan, "kind" | "variant" | "voiceIndex">;

const runKey = ({ kind, variant, voiceIndex }: Run) => `${kind}:${variant}:${voiceIndex}`;

const NO_SPANS: readonly SystemSpan[] = Object.freeze([]);

const compareText = (a: string, b: string) => (a === b ? 0 : a < b ? -1 : 1);

const compareSpans = (a: SystemSpan, b: SystemSpan): number =>
  a.voiceIndex - b.voiceIndex ||
  a.fromBar - b.fromBar ||
  a.fromBeat - b.fromBeat ||
  compareText(a.kind, b.kind) ||
  compareText(a.variant, b.variant);

/** The runs of held techniques that one staff shows in a system, joined across its bars. */
export function resolveSystemSpans(
  bars: readonly MeasuredBar[],
  firstBar: number,
  lastBar: number,
): readonly SystemSpan[] {
  const spansOf = (bar: number): readonly BarSpan[] => bars[bar]?.spanners.spans ?? [];
  const meets = (key: string, bar: number, edge: "fromBarStart" | "toBarEnd") =>
    spansOf(bar).some((span) => span[edge] && runKey(span) === key);
  const runs = new Set<SystemSpan>();
  // Holds the runs that the previous bar passed on, by key. It is empty in the first bar, so a run
  // coming from an earlier system starts afresh there with continuesBefore set.
  let open = new Map<string, SystemSpan>();
  for (let bar = firstBar; bar <= lastBar; bar += 1) {
    const next = new Map<string, SystemSpan>();
    for (const span of spansOf(bar)) {
      const key = runKey(span);
      const continuesBefore = span.fromBarStart && meets(key, bar - 1, "toBarEnd");
      const goesOn = span.toBarEnd && meets(key, bar + 1, "fromBarStart");
      const before = continuesBefore ? open.get(key) : undefined;
      const run: SystemSpan = {
        kind: span.kind,
        variant: span.variant,
        voiceIndex: span.voiceIndex,
        fromBar: before?.fromBar ?? bar,
        fromBeat: before?.fromBeat ?? span.fromBeat,
        toBar: bar,
        toBeat: span.toBeat,
        continuesBefore: before?.continuesBefore ?? continuesBefore,
        continuesAfter: goesOn && bar === lastBar,
      };
      // The longer run replaces the one it extends: 0.1-0.1 gives way to 0.1-1.0, then to 0.1-2.0.
      // Re-adding moves it to the end of the set, which is one reason for the final sort.
      if (before) runs.delete(before);
      runs.add(run);
      if (goesOn) next.set(key, run);
    }
    open = next;
  }
  return runs.size === 0 ? NO_SPANS : [...runs].sort(compareSpans);
}

/** What spans cross the edges of a system, as a text by which a cached system is known to be out of date. */
export function systemSpannerKey(
  measurements: readonly (readonly MeasuredBar[])[],
  firstBar: number,
  lastBar: number,
): string {
  const entries: string[] = [];
  for (const [staff, bars] of measurements.entries()) {
    // Bars outside the song count as having no spans.
    const before = bars[firstBar - 1]?.spanners.spans.filter((span) => span.toBarEnd) ?? [];
    const after = bars[lastBar + 1]?.spanners.spans.filter((span) => span.fromBarStart) ?? [];
    if (before.length === 0 && after.length === 0) continue;
    entries.push(`${staff}<${before.map(runKey).join(",")}>${after.map(runKey).join(",")}`);
  }
  return entries.join("|");
}
