/*
 * Works out which board the panel shows and sends changes to the right place. The hook and both
 * editing functions build their view with the same viewOf, so what is shown and what is edited
 * follow one rule. An edit goes into the score while playback is stopped and into the live boards
 * of pedalboardStore while it runs; a view that is not editable takes none.
 */
import type { PedalboardModel } from "@quavrelle/model";
import { useStore } from "zustand";
import type { PedalboardFields, ScoreFields } from "../../contracts/index.ts";
import { playbackStore, scoreStore } from "../../editing/index.ts";
import { editPedalboard, setPedalboard } from "../boards/board-commands.ts";
import { applyPedalboardEdit, type PedalboardEdit } from "../boards/board-edits.ts";
import { boardOfChain } from "../boards/chains.ts";
import { type PedalboardPanelView, pedalboardPanelView } from "../boards/panel-view.ts";
import { pedalboardStore } from "../pedalboard-store.ts";
import { factoryChainOf, resolveSoundDefault } from "../presets/sound-defaults.ts";

type ShownScore = Pick<ScoreFields, "model" | "selection">;
type ShownBoards = Pick<PedalboardFields, "soundDefaults" | "live" | "scopeKind">;

/**
 * Depends on nothing but its arguments, so it serves the hook with subscribed values and the
 * editing functions with a snapshot.
 */
const viewOf = ({ model, selection }: ShownScore, { soundDefaults, live, scopeKind }: ShownBoards) =>
  pedalboardPanelView({
    song: model,
    trackIndex: selection.focus.trackIndex,
    scopeKind,
    live,
    resolveDefault(sound) {
      // Null stands for a sound with neither a stored default nor a factory chain, and
      // resolveSoundDefault is not asked then.
      if (!soundDefaults[sound] && !factoryChainOf(sound)) return null;
      const { chain, source } = resolveSoundDefault(soundDefaults, sound);
      return { board: boardOfChain(chain), source };
    },
  });

/** The board that the panel shows for the focused track. */
export function useShownBoard(): PedalboardPanelView {
  // The fields are selected one by one: a selector that built an object of them would give a new
  // one at each call, which zustand takes for a change.
  const model = useStore(scoreStore, (state) => state.model);
  const selection = useStore(scoreStore, (state) => state.selection);
  const soundDefaults = useStore(pedalboardStore, (state) => state.soundDefaults);
  const live = useStore(pedalboardStore, (state) => state.live);
  const scopeKind = useStore(pedalboardStore, (state) => state.scopeKind);
  return viewOf({ model, selection }, { soundDefaults, live, scopeKind });
}

/**
 * Changes the shown board: in the song, or beside it while it plays. `since` is when the drag that turns a knob
 * began, so that the whole drag makes one step of the history.
 */
export function editShownBoard(edit: PedalboardEdit, since?: number): void {
  // Reads the stores at the time of the call, so a handler from an earlier render still works on
  // the present board.
  const view = viewOf(scoreStore.getState(), pedalboardStore.getState());
  if (!view.editable) return;
  if (!playbackStore.getState().isPlaying) {
    // The score edit starts from the view's seed, whereas the live edit below starts from the
    // board on show.
    scoreStore.apply(editPedalboard(view.scope, view.seed, edit), since);
    return;
  }
  const board = applyPedalboardEdit(view.board, edit);
  // An edit that gives back the same board object changed nothing, and no live board is stored for
  // it.
  if (board !== view.board) pedalboardStore.setLivePedalboard(view.scope, board);
}

/**
 * Makes the same choice between score and live board as editShownBoard, but puts in a whole board
 * and passes no `since`.
 */
export function replaceShownBoard(board: PedalboardModel): void {
  const { scope, editable } = viewOf(scoreStore.getState(), pedalboardStore.getState());
  if (!editable) return;
  if (playbackStore.getState().isPlaying) pedalboardStore.setLivePedalboard(scope, board);
  else scoreStore.apply(setPedalboard(scope, board));
}
