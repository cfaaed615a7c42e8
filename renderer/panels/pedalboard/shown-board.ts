import {
  groupHeadIndex,
  type PedalboardModel,
  type SongModel,
  type SoundId,
  soundOf,
} from "@quavrelle/model";
import { useLayoutEffect } from "react";
import { useStore } from "zustand";
import { type ScoreFields, scoreStore } from "../../editing/index.ts";
import {
  applyPedalboardEdit,
  boardOfChain,
  editPedalboard,
  factoryChainOf,
  type LivePedalboards,
  livePedalboardOf,
  type PedalboardEdit,
  type PedalboardFields,
  type PedalboardScope,
  pedalboardOf,
  pedalboardStore,
  programAt,
  resolveSoundDefault,
  setPedalboard,
} from "../../sound/index.ts";
import { playbackStore } from "../../state/index.ts";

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
  /** False for the song's board while the track has one of its own. */
  readonly isHeard: boolean;
}

/** Where a shown board comes from: the scope itself, the song's board of the sound, or the sound's default. */
export type BoardSource = "own" | "song" | "app" | "factory" | "none";

/** Shows the board that a track plays through when the cursor comes to it; then the user can look at the other one. */
export function useHeardBoard(): void {
  const songInstance = useStore(scoreStore, (state) => state.songInstance);
  const trackIndex = useStore(scoreStore, ({ model, selection }) =>
    groupHeadIndex(model, selection.focus.trackIndex),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another song is another track, too
  useLayoutEffect(() => {
    const hasOwnBoard = scoreStore.getState().model.tracks[trackIndex]?.pedalboard !== undefined;
    pedalboardStore.setScopeKind(hasOwnBoard ? "track" : "song");
  }, [songInstance, trackIndex]);
}

/** The board that the panel shows for the focused track. */
export function useShownBoard(): PedalboardPanelView {
  const model = useStore(scoreStore, (state) => state.model);
  const selection = useStore(scoreStore, (state) => state.selection);
  const soundDefaults = useStore(pedalboardStore, (state) => state.soundDefaults);
  const live = useStore(pedalboardStore, (state) => state.live);
  const playedPrograms = useStore(pedalboardStore, (state) => state.playedPrograms);
  const scopeKind = useStore(pedalboardStore, (state) => state.scopeKind);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  return viewOf({ model, selection }, { soundDefaults, live, playedPrograms, scopeKind }, isPlaying);
}

/**
 * Changes the shown board: in the song, or beside it while it plays. `since` is when the drag that turns a knob
 * began, so that the whole drag makes one step of the history.
 */
export function editShownBoard(edit: PedalboardEdit, since?: number): void {
  const { isPlaying } = playbackStore.getState();
  const view = viewOf(scoreStore.getState(), pedalboardStore.getState(), isPlaying);
  if (!view.editable) return;
  if (!isPlaying) {
    scoreStore.apply(editPedalboard(view.scope, view.seed, edit), since);
    return;
  }
  const board = applyPedalboardEdit(view.board, edit);
  if (board !== view.board) pedalboardStore.setLivePedalboard(view.scope, board);
}

export function replaceShownBoard(board: PedalboardModel): void {
  const { isPlaying } = playbackStore.getState();
  const { scope, editable } = viewOf(scoreStore.getState(), pedalboardStore.getState(), isPlaying);
  if (!editable) return;
  if (isPlaying) pedalboardStore.setLivePedalboard(scope, board);
  else scoreStore.apply(setPedalboard(scope, board));
}

interface PanelViewOptions {
  readonly song: SongModel;
  /** The sound's default board; null when the sound has none. */
  readonly resolveDefault: (
    sound: SoundId,
  ) => { readonly board: PedalboardModel; readonly source: "app" | "factory" } | null;
  readonly scopeKind: PedalboardScope["kind"];
  readonly trackIndex: number;
  /** Where the cursor stands in the track: its sound may change on the way. */
  readonly barIndex: number;
  /** While the song plays, what its tracks have changed to: then that is shown, wherever the cursor stands. */
  readonly playedPrograms?: PedalboardFields["playedPrograms"] | undefined;
  readonly live: LivePedalboards;
}

/**
 * What the track plays through, as seen from the chosen scope. A sound's board can be edited as soon as there is
 * something to start from; a track's only once the track has one of its own.
 */
export function pedalboardPanelView(options: PanelViewOptions): PedalboardPanelView {
  const { song, resolveDefault, scopeKind, trackIndex, barIndex, playedPrograms, live } = options;
  const headIndex = groupHeadIndex(song, trackIndex);
  const head = song.tracks[headIndex];
  const changedTo = playedPrograms ? playedPrograms.get(headIndex) : programAt(song, trackIndex, barIndex);
  const sound = head ? soundOf({ ...head, midiProgram: changedTo ?? head.midiProgram }) : "cleanGuitar";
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
    isHeard: isTrackScope || head?.pedalboard === undefined,
  };
}

const EMPTY_BOARD: PedalboardModel = { chain: [] };

type ShownScore = Pick<ScoreFields, "model" | "selection">;
type ShownBoards = Pick<PedalboardFields, "soundDefaults" | "live" | "playedPrograms" | "scopeKind">;

const viewOf = (
  { model, selection }: ShownScore,
  { soundDefaults, live, playedPrograms, scopeKind }: ShownBoards,
  isPlaying: boolean,
) =>
  pedalboardPanelView({
    song: model,
    trackIndex: selection.focus.trackIndex,
    barIndex: selection.focus.barIndex,
    playedPrograms: isPlaying ? playedPrograms : undefined,
    scopeKind,
    live,
    resolveDefault(sound) {
      if (!soundDefaults[sound] && !factoryChainOf(sound)) return null;
      const { chain, source } = resolveSoundDefault(soundDefaults, sound);
      return { board: boardOfChain(chain), source };
    },
  });
