import { isSameValue, type SongModel, type TrackModel, trackKind } from "@quavrelle/model";

/*
 * Which track, bar or note of a song is which of another version of it. A client may give a whole new song, and then nobody
 * knows what it moved.
 */

/** By indexes, those of what is gone in the old list and those of what has come in the new one. */
export interface Matches {
  readonly stayed: readonly { readonly from: number; readonly to: number }[];
  readonly gone: readonly number[];
  readonly come: readonly number[];
}

/** Tracks are known by their names, and a renamed one by its place. */
export function matchTracks(before: readonly TrackModel[], after: readonly TrackModel[]): Matches {
  let next = 0;
  const places = before.map(({ name }) => {
    const place = after.findIndex((track, index) => index >= next && track.name === name);
    if (place >= 0) next = place + 1;
    return place;
  });
  const isRenamed = (from: number) =>
    !places.includes(from) && after[from] && trackKind(before[from]!) === trackKind(after[from]);
  const stayed = places.flatMap((place, from) => {
    const to = place < 0 && isRenamed(from) ? from : place;
    return to < 0 ? [] : [{ from, to }];
  });
  return {
    stayed,
    gone: [...before.keys()].filter((index) => !stayed.some(({ from }) => from === index)),
    come: [...after.keys()].filter((index) => !stayed.some(({ to }) => to === index)),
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
