import { type BarModel, type BeatAddress, remember } from "@quavrelle/model";
import type { BarRange } from "./options.ts";
import { usableBeamingRule } from "./rhythm/beams.ts";
import type { StaffBarContext } from "./types/context.ts";
import type { StaffLane, SystemCacheEntry } from "./types/document.ts";
import {
  type MeasuredBar,
  UNSUPPORTED_CODES,
  type UnsupportedCode,
  type UnsupportedItem,
} from "./types/measured.ts";

/** Counts what is not drawn, one item for each code in the order in which they are met. */
export class UnsupportedCollector {
  private readonly items = new Map<UnsupportedCode, { count: number; locations: BeatAddress[] }>();

  add(code: UnsupportedCode, location?: BeatAddress): void {
    const item = this.items.get(code) ?? { count: 0, locations: [] };
    this.items.set(code, item);
    item.count += 1;
    if (location && item.locations.length < MAX_LOCATIONS) item.locations.push(location);
  }

  toItems(): readonly UnsupportedItem[] {
    if (this.items.size === 0) return NOTHING;
    return [...this.items].map(([code, { count, locations }]) =>
      Object.freeze({
        category: UNSUPPORTED_CODES[code],
        code,
        count,
        locations: Object.freeze([...locations]),
      }),
    );
  }
}

/** An item keeps only its first locations. */
const MAX_LOCATIONS = 5;

const NOTHING: readonly UnsupportedItem[] = Object.freeze([]);

/** What one staff bar holds and does not draw, located by voice and beat. */
export function collectBarUnsupported(
  bar: BarModel,
  context: Pick<StaffBarContext, "beamingRule" | "staffKind" | "trackStaves">,
): readonly UnsupportedItem[] {
  const collector = new UnsupportedCollector();
  const isTabAlone = context.staffKind === "tab" && context.trackStaves !== "both";
  if (context.beamingRule && !usableBeamingRule(context.beamingRule)) collector.add("beaming-rule-duration");
  bar.voices.forEach((voice, voiceIndex) => {
    voice.beats.forEach((beat, beatIndex) => {
      const location = { trackIndex: 0, barIndex: 0, voiceIndex, beatIndex };
      if (beat.slashed && context.trackStaves !== "slash") collector.add("slashed-beat", location);
      if (isTabAlone && beat.notes.some((note) => note.fingering))
        collector.add("tablature-fingering", location);
      if (beat.showTimer && beat.timer === undefined) collector.add("timer-position", location);
    });
  });
  return collector.toItems();
}

/** The items of a staff bar with their place in the song. */
function stampLocations(
  items: readonly UnsupportedItem[],
  trackIndex: number,
  barIndex: number,
): readonly UnsupportedItem[] {
  return items.map((item) => ({
    ...item,
    locations: item.locations.map((location) => ({ ...location, trackIndex, barIndex })),
  }));
}

/** Two staves of a track report the same bar: of each code the larger count holds, the earlier on a tie. */
function foldStaffUnsupported(
  previous: readonly UnsupportedItem[] | undefined,
  items: readonly UnsupportedItem[],
): readonly UnsupportedItem[] {
  if (!previous) return items;
  const byCode = new Map(previous.map((item) => [item.code, item]));
  for (const item of items) {
    const known = byCode.get(item.code);
    if (!known || item.count > known.count) byCode.set(item.code, item);
  }
  return [...byCode.values()];
}

/** One item for each code of all lists: counts are added, the first locations kept. */
export function mergeUnsupported(lists: readonly (readonly UnsupportedItem[])[]): readonly UnsupportedItem[] {
  const byCode = new Map<UnsupportedCode, UnsupportedItem>();
  for (const item of lists.flat()) {
    const known = byCode.get(item.code);
    byCode.set(item.code, {
      ...item,
      count: (known?.count ?? 0) + item.count,
      locations: [...(known?.locations ?? []), ...item.locations].slice(0, MAX_LOCATIONS),
    });
  }
  return [...byCode.values()].map((item) =>
    Object.freeze({ ...item, locations: Object.freeze(item.locations) }),
  );
}

/** What the staves of the bars in range don't draw: a list for each bar of each track. */
export function unsupportedOfBars(
  lanes: readonly StaffLane[],
  range: BarRange | undefined,
): readonly (readonly UnsupportedItem[])[] {
  const byBar = new Map<string, readonly UnsupportedItem[]>();
  for (const { trackIndex, measurements } of lanes) {
    for (const [bar, unsupported] of unsupportedByBar(measurements)) {
      if (range && (bar < range.firstBar || bar > range.lastBar)) continue;
      const key = `${trackIndex}:${bar}`;
      const items = stampLocations(unsupported, trackIndex, bar);
      byBar.set(key, foldStaffUnsupported(byBar.get(key), items));
    }
  }
  return [...byBar.values()];
}

/** Of the few bars that hold anything of the kind. */
const unsupportedByBar = remember((measurements: readonly MeasuredBar[]) =>
  measurements.flatMap(({ unsupported }, bar) =>
    unsupported.length > 0 ? [[bar, unsupported] as const] : [],
  ),
);

/** The bars whose stored widths were not kept, as bars of the given track. */
export function unsupportedOfLayout(
  systems: readonly SystemCacheEntry[],
  trackIndex: number,
): readonly UnsupportedItem[] {
  const collector = new UnsupportedCollector();
  for (const { aligned } of systems) {
    for (const barIndex of aligned.unhonoredDisplayScaleBars) {
      collector.add("bar-display-scale", { trackIndex, barIndex, voiceIndex: 0, beatIndex: 0 });
    }
  }
  return collector.toItems();
}
