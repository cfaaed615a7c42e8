import { isSameValue, type SongModel, type TrackModel, trackKind } from "@quavrelle/model";

/*
 * Which track, bar or note of a song is which of another version of it. A client may give a whole new song, and then nobody
 * knows what it moved.
 */

/** By indexes, those of what is gone in the old list and those of what has come in the new one. */
interface Matches {
  readonly stayed: readonly { readonly from: number; readonly to: number }[];
  readonly gone: readonly number[];
  readonly come: readonly number[];
}

/** Tracks are known by their names, first those that play the same; a renamed one by its place. */
export function matchTracks(before: readonly TrackModel[], after: readonly TrackModel[]): Matches {
  const places = new Map<number, number>();
  const taken = new Set<number>();
  const match = (isSame: (old: TrackModel, now: TrackModel, from: number, to: number) => boolean) =>
    before.forEach((track, from) => {
      if (places.has(from)) return;
      const to = after.findIndex((other, index) => !taken.has(index) && isSame(track, other, from, index));
      if (to < 0) return;
      places.set(from, to);
      taken.add(to);
    });
  match((old, now) => old.name === now.name && isSameValue(old.bars, now.bars));
  match((old, now) => old.name === now.name);
  match((old, now, from, to) => from === to && trackKind(old) === trackKind(now));
  return {
    stayed: [...before.keys()].flatMap((from) => (places.has(from) ? { from, to: places.get(from)! } : [])),
    gone: [...before.keys()].filter((from) => !places.has(from)),
    come: [...after.keys()].filter((to) => !taken.has(to)),
  };
}

/** The bars, which all tracks have in common. */
export function matchBars(before: SongModel, after: SongModel, tracks: Matches): Matches {
  const lists: readonly (readonly [readonly unknown[], readonly unknown[]])[] = [
    [before.masterBars, after.masterBars],
    ...tracks.stayed.map(({ from, to }) => [before.tracks[from]!.bars, after.tracks[to]!.bars] as const),
  ];
  return match(before.masterBars.length, after.masterBars.length, (from, to) =>
    lists.reduce((sum, [old, now]) => sum + likeness(old[from], now[to]), 0),
  );
}

export const matchEntries = (before: readonly unknown[], after: readonly unknown[]): Matches =>
  match(before.length, after.length, (from, to) => likeness(before[from], after[to]));

/** What an edit doesn't change stays the very same; in a song that a client has copied it only says the same. */
const likeness = (a: unknown, b: unknown): number => (Object.is(a, b) ? 2 : isSameValue(a, b) ? 1 : 0);

/** As if entries had come or gone at a single place: the last one of those that leave the others most alike. */
function match(before: number, after: number, alike: (from: number, to: number) => number): Matches {
  const gone = Math.max(0, before - after);
  const come = Math.max(0, after - before);
  let place = 0;
  let gain = 0;
  let most = 0;
  if (gone || come)
    for (let index = 0; index < Math.min(before, after); index += 1) {
      gain += alike(index, index) - alike(index + gone, index + come);
      if (gain < most) continue;
      most = gain;
      place = index + 1;
    }
  const from = (count: number) => Array.from({ length: count }, (_, index) => place + index);
  return {
    stayed: Array.from({ length: Math.min(before, after) }, (_, index) =>
      index < place ? { from: index, to: index } : { from: index + gone, to: index + come },
    ),
    gone: from(gone),
    come: from(come),
  };
}
