import { moveToTrack } from "./cursor/index.ts";
import { scoreStore } from "./score-store.ts";

/** Takes the cursor to the track, as near as can be to where it stands. */
export function selectTrack(trackIndex: number): void {
  const { model, selection } = scoreStore.getState();
  const moved = moveToTrack(model, selection, trackIndex);
  if (moved) scoreStore.setSelection(moved);
}
