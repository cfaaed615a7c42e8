import { type PedalboardModel, SOUND_IDS } from "@quavrelle/model";
import type { LivePedalboards, PedalboardScope } from "../../contracts/index.ts";

/*
 * The song can't be edited while it plays. What the user does to a board then is kept beside the song, heard at
 * once, and written into it when playback stops.
 */

export const EMPTY_LIVE_PEDALBOARDS: LivePedalboards = { song: new Map(), tracks: new Map() };

export const livePedalboardOf = (
  live: LivePedalboards,
  scope: PedalboardScope,
): PedalboardModel | undefined =>
  scope.kind === "song" ? live.song.get(scope.sound) : live.tracks.get(scope.trackIndex);

export const withLivePedalboard = (
  live: LivePedalboards,
  scope: PedalboardScope,
  board: PedalboardModel,
): LivePedalboards =>
  scope.kind === "song"
    ? { ...live, song: new Map(live.song).set(scope.sound, board) }
    : { ...live, tracks: new Map(live.tracks).set(scope.trackIndex, board) };

/** All of them: the sounds' in the order of the sounds, then the tracks' from top to bottom. */
export function livePedalboardEntries(
  live: LivePedalboards,
): readonly { readonly scope: PedalboardScope; readonly board: PedalboardModel }[] {
  const scopes: readonly PedalboardScope[] = [
    ...SOUND_IDS.map((sound) => ({ kind: "song", sound }) as const),
    ...[...live.tracks.keys()]
      .sort((a, b) => a - b)
      .map((trackIndex) => ({ kind: "track", trackIndex }) as const),
  ];
  return scopes.flatMap((scope) => {
    const board = livePedalboardOf(live, scope);
    return board ? [{ scope, board }] : [];
  });
}
