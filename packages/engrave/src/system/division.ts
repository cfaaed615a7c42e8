import { type SongModel, systemBreakScope, systemBreaksOf } from "@quavrelle/model";
import type { BarRange } from "../options.ts";
import type { BarWidth, SystemPlan, SystemsLayout } from "../types/aligned.ts";

/* Which bars stand together in a system. */

/**
 * Fills systems greedily: each takes the bars that fit, and at least one. A forced break inside a multi-bar
 * rest waits for its end.
 */
export function systemize(
  widths: readonly BarWidth[],
  firstWidth: number,
  otherWidth: number,
  range?: BarRange,
  breaks: ReadonlySet<number> = new Set(),
): readonly SystemPlan[] {
  const { firstBar, lastBar } = walkRange(widths.length, range);
  const plans: SystemPlan[] = [];
  let first = firstBar;
  let used = 0;
  let isBreakPending = false;
  for (let bar = firstBar; bar <= lastBar; bar += 1) {
    const width = widths[bar]!;
    isBreakPending ||= breaks.has(bar);
    if (width.hidden) continue;
    if (bar === first) {
      used = width.body + width.lead;
      isBreakPending = false;
      continue;
    }
    const available = plans.length === 0 ? firstWidth : otherWidth;
    if (!isBreakPending && used + width.body + width.courtesy <= available) {
      used += width.body;
      continue;
    }
    const next = systemStart(widths, bar, first);
    plans.push({ firstBar: first, lastBar: next - 1 });
    first = next;
    isBreakPending = false;
    used = widths[next]!.lead;
    for (let moved = next; moved <= bar; moved += 1) used += widths[moved]!.body;
  }
  if (firstBar <= lastBar) plans.push({ firstBar: first, lastBar });
  return plans;
}

/**
 * Takes no more systems than needed, but fills them evenly, as printed music is: none is crowded while its neighbour
 * has room to spare. A change in one bar may move bars everywhere, which only paper bears. A double simile stays
 * together.
 */
export function systemizeEvenly(
  widths: readonly BarWidth[],
  firstWidth: number,
  otherWidth: number,
  range?: BarRange,
  breaks: ReadonlySet<number> = new Set(),
): readonly SystemPlan[] {
  const { firstBar, lastBar } = walkRange(widths.length, range);
  const forced = new Set([...breaks].map((bar) => startAround(widths, bar)));
  /** By the bar after it: the best way to get there. */
  const best: (Division | undefined)[] = [];
  best[firstBar] = { systems: 0, unevenness: 0, lastStart: firstBar };
  for (let first = firstBar; first <= lastBar; first += 1) {
    const before = best[first];
    if (!before) continue;
    const available = first === firstBar ? firstWidth : otherWidth;
    let least = widths[first]!.lead;
    let wished = least;
    let courtesy = 0;
    let isEmpty = true;
    for (let next = first + 1; next <= lastBar + 1; next += 1) {
      const bar = widths[next - 1]!;
      least += bar.body;
      wished += Math.max(bar.body, bar.wished);
      if (!bar.hidden) courtesy = bar.courtesy;
      if (next <= lastBar && !canStart(widths[next]!)) continue;
      if (!isEmpty && least + courtesy > available) break;
      isEmpty = false;
      const division = {
        systems: before.systems + 1,
        unevenness: before.unevenness + ((wished + courtesy) / available - 1) ** 2,
        lastStart: first,
      };
      if (isBetter(division, best[next])) best[next] = division;
      if (forced.has(next)) break;
    }
  }
  const plans: SystemPlan[] = [];
  for (let end = lastBar + 1; end > firstBar; end = plans[0]!.firstBar) {
    plans.unshift({ firstBar: best[end]!.lastStart, lastBar: end - 1 });
  }
  return plans;
}

/** The bars to lay out; empty (last before first) for a song without bars. */
function walkRange(barCount: number, range: BarRange | undefined): BarRange {
  return range ?? { firstBar: 0, lastBar: barCount - 1 };
}

/** Steps back from a bar to one that may open a system, without emptying the current one. */
function systemStart(widths: readonly BarWidth[], bar: number, currentFirst: number): number {
  let start = bar;
  while (start > currentFirst + 1 && widths[start]?.canStartSystem === false) start -= 1;
  return widths[start]?.hidden ? bar : start;
}

/** The bars before one of them, divided into systems. */
interface Division {
  readonly systems: number;
  /** The squares of what each system has too much or too little. */
  readonly unevenness: number;
  /** The first bar of its last system. */
  readonly lastStart: number;
}

const isBetter = (a: Division, b: Division | undefined): boolean =>
  !b || a.systems < b.systems || (a.systems === b.systems && a.unevenness < b.unevenness);

const canStart = ({ hidden, canStartSystem }: BarWidth): boolean => !hidden && canStartSystem;

/** Where a break before a bar takes effect: after its multi-bar rest, and before its double simile. */
function startAround(widths: readonly BarWidth[], bar: number): number {
  let start = bar;
  while (widths[start]?.hidden) start += 1;
  while (widths[start]?.canStartSystem === false) start -= 1;
  return start;
}

const barsInSystem = (layout: SystemsLayout, system: number): number =>
  layout.counts[system] ?? layout.fallback;

/** Systems of the stored numbers of bars. */
export function systemizeByModel(
  widths: readonly BarWidth[],
  layout: SystemsLayout,
  range?: BarRange,
): readonly SystemPlan[] {
  const { firstBar, lastBar } = walkRange(widths.length, range);
  const plans: SystemPlan[] = [];
  let first = firstBar;
  while (first <= lastBar) {
    let next = Math.min(first + barsInSystem(layout, plans.length), lastBar + 1);
    while (next <= lastBar && widths[next]!.hidden) next += 1;
    if (next <= lastBar) next = systemStart(widths, next, first);
    plans.push({ firstBar: first, lastBar: next - 1 });
    first = next;
  }
  return plans;
}

/** One endless system; none without bars. */
export function systemizeHorizontal(barCount: number, range?: BarRange): readonly SystemPlan[] {
  const plan = walkRange(barCount, range);
  return plan.firstBar <= plan.lastBar ? [plan] : [];
}

/** A stored bar count as a whole number of at least 1. */
const wholeCount = (count: number) => (Number.isFinite(count) && count >= 1 ? Math.floor(count) : 1);

/** The stored bar counts that hold for the shown tracks: a track shown alone has its own. */
export function resolveSystemsLayout(song: SongModel, shownTracks: readonly number[]): SystemsLayout {
  const distinct = [...new Set(shownTracks)];
  const source = distinct.length === 1 ? (song.tracks[distinct[0]!] ?? song) : song;
  return {
    counts: (source.systemsLayout ?? []).map(wholeCount),
    fallback: wholeCount(source.defaultSystemsLayout ?? 3),
  };
}

/** The bars before which a new system must start. */
export function resolveSystemBreaks(
  song: SongModel,
  shownTracks: readonly number[],
  barCount: number,
): ReadonlySet<number> {
  const breaks = systemBreaksOf(song, systemBreakScope(song, shownTracks));
  return new Set(breaks.filter((bar) => Number.isInteger(bar) && bar >= 1 && bar < barCount));
}
