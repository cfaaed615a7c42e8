import {
  groupHeadIndex,
  type PedalboardModel,
  type SongModel,
  type SoundId,
  soundOf,
} from "@quavrelle/model";
import type { LivePedalboards, PedalboardScope } from "../../contracts/index.ts";
import { pedalboardOf } from "./board-commands.ts";
import { livePedalboardOf } from "./live-boards.ts";

const EMPTY_BOARD: PedalboardModel = { chain: [] };

/** Where a shown board comes from: the scope itself, the song's board of the sound, or the sound's default. */
export type BoardSource = "own" | "song" | "app" | "factory" | "none";

/** The board that the panel shows for a track. */
export interface PedalboardPanelView {
  readonly scope: PedalboardScope;
  readonly sound: SoundId;
  readonly board: PedalboardModel;
  readonly hasOwnBoard: boolean;
  readonly editable: boolean;
  /** What the first edit of a scope without a board starts from. */
  readonly seed: PedalboardModel;
  readonly inheritedFrom: BoardSource;
}

interface PanelViewOptions {
  readonly song: SongModel;
  /** The sound's default board; null when the sound has none. */
  readonly resolveDefault: (
    sound: SoundId,
  ) => { readonly board: PedalboardModel; readonly source: "app" | "factory" } | null;
  readonly scopeKind: PedalboardScope["kind"];
  readonly trackIndex: number;
  readonly live: LivePedalboards;
}

/**
 * What the track plays through, as seen from the chosen scope. A sound's board can be edited as soon as there is
 * something to start from; a track's only once the track has one of its own.
 */
export function pedalboardPanelView(options: PanelViewOptions): PedalboardPanelView {
  const { song, resolveDefault, scopeKind, trackIndex, live } = options;
  const headIndex = groupHeadIndex(song, trackIndex);
  const head = song.tracks[headIndex];
  const sound = head ? soundOf(head) : "cleanGuitar";
  const isTrackScope = scopeKind === "track" && trackIndex in song.tracks;
  const scope: PedalboardScope = isTrackScope
    ? { kind: "track", trackIndex: headIndex }
    : { kind: "song", sound };

  const own = pedalboardOf(song, scope);
  const songBoard = song.pedalboards?.[sound];
  const soundDefault = resolveDefault(sound);
  const seed = own ?? songBoard ?? soundDefault?.board ?? EMPTY_BOARD;
  return {
    scope,
    sound,
    board: livePedalboardOf(live, scope) ?? seed,
    hasOwnBoard: own !== undefined,
    editable: own !== undefined || (!isTrackScope && soundDefault !== null),
    seed,
    inheritedFrom: own ? "own" : songBoard ? "song" : (soundDefault?.source ?? "none"),
  };
}
