import { playbackStore, scoreStore } from "../../editing/index.ts";
import { pedalboardStore } from "../pedalboard-store.ts";
import { setPedalboard } from "./board-commands.ts";
import { EMPTY_LIVE_PEDALBOARDS, livePedalboardEntries } from "./live-boards.ts";

/**
 * Writes the boards that were changed during playback into the song as soon as it stops, each as a step of its
 * own. Until then the document counts as changed, so that it isn't closed without a question. Another document
 * starts without them. Gives the function that ends this.
 */
export function keepLiveBoards(): () => void {
  const ends = [
    playbackStore.subscribe(({ isPlaying }, before) => {
      if (before.isPlaying && !isPlaying) writeLiveBoards();
    }),
    pedalboardStore.subscribe(markUnwritten),
    scoreStore.subscribe(({ documentInstance }, before) => {
      if (documentInstance === before.documentInstance) return markUnwritten();
      pedalboardStore.clearLivePedalboards();
      pedalboardStore.setScopeKind("song");
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}

function writeLiveBoards(): void {
  for (const { scope, board } of livePedalboardEntries(pedalboardStore.getState().live))
    scoreStore.apply(setPedalboard(scope, board));
  pedalboardStore.clearLivePedalboards();
}

/** Also after a save, which could not hold them yet. */
function markUnwritten(): void {
  const isUnwritten = pedalboardStore.getState().live !== EMPTY_LIVE_PEDALBOARDS;
  if (isUnwritten && !scoreStore.getState().dirty) scoreStore.markDirty();
}
