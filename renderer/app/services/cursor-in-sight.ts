import { documentViewStore, scoreStore, scoreViewTracks, selectTrack } from "../../editing/index.ts";
import type { End } from "./observe.ts";

/**
 * Takes the cursor to the nearest instrument in sight when its own is hidden: what is typed there would change
 * the song unseen. A hidden instrument that the user chooses in the list of tracks keeps the cursor.
 */
export function keepCursorInSight(): readonly End[] {
  const look = () => {
    const { model, selection, documentInstance } = scoreStore.getState();
    const { scoreViewMode } = documentViewStore.getState();
    const { trackIndex } = selection.focus;
    const shown = scoreViewTracks(model, scoreViewMode, trackIndex);
    const isInSight = shown.includes(trackIndex);
    return { tracks: model.tracks, documentInstance, scoreViewMode, trackIndex, shown, isInSight };
  };
  let last = look();
  const follow = () => {
    const before = last;
    last = look();
    const { tracks, documentInstance, scoreViewMode, trackIndex, shown, isInSight } = last;
    const isNewDocument = documentInstance !== before.documentInstance;
    const isShownOtherwise = tracks !== before.tracks || scoreViewMode !== before.scoreViewMode;
    if (isInSight || !(isNewDocument || (isShownOtherwise && before.isInSight))) return;
    const distance = (index: number) => Math.abs(index - trackIndex);
    const [nearest] = [...shown].sort((a, b) => distance(a) - distance(b));
    if (nearest !== undefined) selectTrack(nearest);
  };
  return [scoreStore.subscribe(follow), documentViewStore.subscribe(follow)];
}
