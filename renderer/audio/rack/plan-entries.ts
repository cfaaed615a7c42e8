import type { TrackRoute } from "../routes.ts";

export const DEFAULT_KEY = "default";

/** Which routes the rack has to build, and which of them each track uses. */
export interface EntryPlan {
  readonly routes: ReadonlyMap<string, TrackRoute>;
  readonly keyOfTrack: ReadonlyMap<number, string>;
}

export const isSameRoute = (a: TrackRoute, b: TrackRoute): boolean =>
  a.chain === b.chain && a.instrument === b.instrument;

/** Tracks with the same route share one entry. It is named after the first of them. */
export function planEntries(
  defaultRoute: TrackRoute,
  routeOfTrack: ReadonlyMap<number, TrackRoute>,
): EntryPlan {
  const routes = new Map([[DEFAULT_KEY, defaultRoute]]);
  const keyOfTrack = new Map<number, string>();
  const tracks = [...routeOfTrack].sort(([a], [b]) => a - b);
  for (const [trackIndex, route] of tracks) {
    const shared = [...routes].find(([, other]) => isSameRoute(route, other));
    const key = shared?.[0] ?? `track:${trackIndex}`;
    routes.set(key, route);
    keyOfTrack.set(trackIndex, key);
  }
  return { routes, keyOfTrack };
}
