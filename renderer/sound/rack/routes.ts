import type { InstrumentKind, SoundId } from "@quavrelle/model";
import type { PluckOverrides } from "../kernel/string-kernel.ts";
import type { PedalChain } from "../pedals/pedal-modules.ts";

/**
 * What a track's sound goes through: its pedals, and in front of them the pickup or the body of the instrument.
 * Two routes are the same when they hold the very same chain list and the same instrument.
 */
export interface TrackRoute {
  readonly chain: PedalChain;
  readonly instrument: InstrumentKind;
}

/** Which strings a track is played on. */
export interface InstrumentProfile {
  readonly instrument: InstrumentKind;
  readonly sound?: SoundId;
  readonly pluckOverrides?: PluckOverrides;
}

export const DEFAULT_KEY = "default";

/** Which routes the rack has to build, and which of them each track uses. */
interface EntryPlan {
  readonly routes: ReadonlyMap<string, TrackRoute>;
  readonly keyOfTrack: ReadonlyMap<number, string>;
}

export const isSameRoute = (a: TrackRoute, b: TrackRoute): boolean =>
  a.chain === b.chain && a.instrument === b.instrument;

export const hasSameRoutes = (
  a: ReadonlyMap<number, TrackRoute>,
  b: ReadonlyMap<number, TrackRoute>,
): boolean =>
  a.size === b.size &&
  [...a].every(([trackIndex, route]) => {
    const other = b.get(trackIndex);
    return other !== undefined && isSameRoute(route, other);
  });

/**
 * Every track plays through pedals of its own, as two guitars through one distortion turn to mud. Beyond the limit,
 * which counts the default route too, tracks share the entry of one with the same route.
 */
export function planEntries(
  defaultRoute: TrackRoute,
  routeOfTrack: ReadonlyMap<number, TrackRoute>,
  limit: number,
): EntryPlan {
  const routes = new Map([[DEFAULT_KEY, defaultRoute]]);
  const keyOfTrack = new Map<number, string>();
  const tracks = [...routeOfTrack].sort(([a], [b]) => a - b);
  for (const [trackIndex, route] of tracks) {
    const isFull = routes.size >= limit;
    const shared = isFull ? [...routes].find(([, other]) => isSameRoute(route, other)) : undefined;
    const key = shared?.[0] ?? `track:${trackIndex}`;
    routes.set(key, route);
    keyOfTrack.set(trackIndex, key);
  }
  return { routes, keyOfTrack };
}
