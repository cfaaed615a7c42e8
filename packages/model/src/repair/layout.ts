/*
 * Corrects the three layout fields that a song and a track have in common. Corrections are
 * gathered apart from the record, which is copied only if there are some.
 */
import { compact } from "../edit/compact.ts";
import { isSameList } from "../edit/lists.ts";
import { normalizeSystemBreaks } from "../edit/system-breaks.ts";
import { isIntegerInRange } from "../plain-values.ts";
import type { SongModel } from "../records/song.ts";
import type { TrackModel } from "../records/track.ts";
import type { RepairLog } from "./repair-log.ts";

type Layout = Pick<SongModel, "defaultSystemsLayout" | "systemBreaks" | "systemsLayout">;

/** Drops what points outside the song from the layout fields of the song or a track. */
export function repairLayoutFields<Fields extends SongModel | TrackModel>(
  record: Fields,
  barCount: number,
  log: RepairLog,
): Fields {
  const { defaultSystemsLayout, systemBreaks, systemsLayout } = record;
  // A key present with undefined means that the field is to be dropped, so the keys are counted at
  // the end and not the values.
  const repaired: { -readonly [Key in keyof Layout]: Layout[Key] | undefined } = {};

  const counts = systemsLayout?.filter((count) => isIntegerInRange(count, 1));
  if (counts && counts.length < systemsLayout!.length) {
    // [2, 0, 1] becomes [2, 1], while [0] leaves nothing and drops the field.
    repaired.systemsLayout = counts.length > 0 ? counts : undefined;
    log.add("systems-layout");
  }
  if (defaultSystemsLayout !== undefined && !isIntegerInRange(defaultSystemsLayout, 1)) {
    repaired.defaultSystemsLayout = undefined;
    log.add("systems-layout");
  }
  const breaks = systemBreaks && normalizeSystemBreaks(systemBreaks, barCount);
  // An empty list is left as it is. Any difference from the normalized list counts as one repair.
  if (systemBreaks?.length && !isSameList(breaks, systemBreaks)) {
    repaired.systemBreaks = breaks;
    log.add("system-breaks");
  }
  return Object.keys(repaired).length > 0 ? (compact<Layout>({ ...record, ...repaired }) as Fields) : record;
}
