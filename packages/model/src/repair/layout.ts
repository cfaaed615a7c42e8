import { compact } from "../compact.ts";
import { isIntegerInRange } from "../plain-values.ts";
import type { SongModel } from "../song.ts";
import type { TrackModel } from "../track.ts";
import type { RepairLog } from "./repair-log.ts";

type Layout = Pick<SongModel, "defaultSystemsLayout" | "systemBreaks" | "systemsLayout">;

/** Drops what points outside the song from the layout fields of the song or a track. */
export function repairLayoutFields<Fields extends SongModel | TrackModel>(
  record: Fields,
  barCount: number,
  log: RepairLog,
): Fields {
  const { defaultSystemsLayout, systemBreaks, systemsLayout } = record;
  const repaired: { -readonly [Key in keyof Layout]: Layout[Key] | undefined } = {};

  const counts = systemsLayout?.filter((count) => isIntegerInRange(count, 1));
  if (counts && counts.length < systemsLayout!.length) {
    repaired.systemsLayout = counts.length > 0 ? counts : undefined;
    log.add("systems-layout");
  }
  if (defaultSystemsLayout !== undefined && !isIntegerInRange(defaultSystemsLayout, 1)) {
    repaired.defaultSystemsLayout = undefined;
    log.add("systems-layout");
  }
  const breaks = systemBreaks && soundBreaks(systemBreaks, barCount);
  if (breaks && (breaks.length < systemBreaks.length || breaks.some((bar, at) => bar !== systemBreaks[at]))) {
    repaired.systemBreaks = breaks.length > 0 ? breaks : undefined;
    log.add("system-breaks");
  }
  return Object.keys(repaired).length > 0 ? (compact<Layout>({ ...record, ...repaired }) as Fields) : record;
}

const soundBreaks = (breaks: readonly number[], barCount: number): readonly number[] =>
  [...new Set(breaks)].filter((bar) => isIntegerInRange(bar, 1, barCount - 1)).sort((a, b) => a - b);
