import type { BarModel } from "../records/bar.ts";
import type { BeatModel } from "../records/beat.ts";

/** As `map`, but the very same list when every entry comes back unchanged. */
export function mapRecords<Item>(
  list: readonly Item[],
  change: (item: Item, index: number) => Item,
): readonly Item[] {
  let changed: Item[] | undefined;
  list.forEach((item, index) => {
    const after = change(item, index);
    if (after === item) return;
    changed ??= [...list];
    changed[index] = after;
  });
  return changed ?? list;
}

/**
 * The record with the entries of one of its lists changed; the very same record when all of them come back
 * unchanged: `mapList(song, "tracks", change)`.
 */
export function mapList<Name extends string, Owner extends Readonly<Record<Name, readonly unknown[]>>>(
  owner: Owner,
  name: Name,
  change: (item: Owner[Name][number], index: number) => Owner[Name][number],
): Owner {
  const list = mapRecords(owner[name], change);
  return list === owner[name] ? owner : { ...owner, [name]: list };
}

/** The bar with the beats of all its voices changed; the very same bar when none is. */
export const mapBeats = (bar: BarModel, change: (beat: BeatModel) => BeatModel): BarModel =>
  mapList(bar, "voices", (voice) => mapList(voice, "beats", change));
