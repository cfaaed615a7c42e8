import type { InstrumentKind, SoundId } from "@quavrelle/model";
import type { ChannelMixerState } from "@quavrelle/sequence";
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

/** How a channel is heard before anyone mixes it. */
export const UNMIXED: ChannelMixerState = { gain: 1, pan: 0, muted: false };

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

/** In these, sounds only add up: several together come out as each alone would. */
const KEEPS_SOUNDS_APART: readonly PedalChain[number]["type"][] = ["eq3", "delay", "reverb", "cabinet"];

const keepsSoundsApart = ({ chain, instrument }: TrackRoute): boolean =>
  instrument !== "percussion" && chain.every(({ type }) => KEEPS_SOUNDS_APART.includes(type));

/**
 * Every track plays through pedals of its own, as two guitars through one distortion turn to mud. Only where nobody
 * hears the difference do tracks with the same route share it: reverbs are dear. Beyond the limit,
 * which counts the default route too, every board comes before a second copy of one. Tracks that are left over share
 * the pedals of one with the same route, or else with the same instrument.
 */
export function planEntries(
  defaultRoute: TrackRoute,
  routeOfTrack: ReadonlyMap<number, TrackRoute>,
  limit: number,
): EntryPlan {
  const tracks = [...routeOfTrack].sort(([a], [b]) => a - b);
  const isFirst = ([track, route]: (typeof tracks)[number]) =>
    tracks.find(([, other]) => isSameRoute(route, other))?.[0] === track;
  const served = tracks
    .filter((track) => isFirst(track) || !keepsSoundsApart(track[1]))
    .toSorted((a, b) => Number(isFirst(b)) - Number(isFirst(a)))
    .slice(0, limit - 1)
    .sort(([a], [b]) => a - b);
  const routes = new Map([
    [DEFAULT_KEY, defaultRoute],
    ...served.map(([trackIndex, route]) => [`track:${trackIndex}`, route] as const),
  ]);
  const keyFor = (trackIndex: number, route: TrackRoute): string => {
    const own = `track:${trackIndex}`;
    if (routes.has(own)) return own;
    const others = [...routes];
    const shared =
      others.find(([, other]) => isSameRoute(route, other)) ??
      others.find(([key, { instrument }]) => key !== DEFAULT_KEY && instrument === route.instrument);
    return shared?.[0] ?? DEFAULT_KEY;
  };
  return {
    routes,
    keyOfTrack: new Map(tracks.map(([trackIndex, route]) => [trackIndex, keyFor(trackIndex, route)])),
  };
}
