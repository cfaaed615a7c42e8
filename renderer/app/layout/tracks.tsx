/*
 * Binds the left panel to the open song: the component reads what the panel shows, and a constant
 * set of handlers carries changes back. Edits to the song go through scoreStore.apply, mute and
 * solo go to playbackStore, and the volume preview goes to the engine. The audio section is one
 * element made when the module loads, so React can pass over it when the panel is drawn again.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { openDialog } from "../../dialogs/frame/index.ts";
import {
  documentViewStore,
  moveTrackTo,
  playbackStore,
  scoreStore,
  setTrackVisibleOnMultiTrack,
  setTrackVolume,
} from "../../editing/index.ts";
import { askToDeleteTrack, LeftPanel, type LeftPanelProps } from "../../panels/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { selectTrack } from "../cursor.ts";
import { previewTrackVolume } from "../engine.ts";
import { addPresetTrack, moveTrackBy } from "../tracks.ts";
import { AudioSections } from "./audio-sections.tsx";

/** The same functions at every drawing, so that only the rows that changed are drawn again. */
const HANDLERS = {
  onToggleOpen: uiSettingsStore.toggleTrackPanel,
  onToggleVisibility: (index) => {
    // Only an explicit false counts as hidden. A track without the field is visible, so isHidden
    // is false and the edit hides it; the next click finds false and shows it again. The state is
    // read at the click, as a constant handler has no current properties.
    const isHidden = scoreStore.getState().model.tracks[index]?.isVisibleOnMultiTrack === false;
    scoreStore.apply(setTrackVisibleOnMultiTrack(index, isHidden));
  },
  onToggleMute: playbackStore.toggleTrackMute,
  onToggleSolo: playbackStore.toggleTrackSolo,
  onSelectTrack: selectTrack,
  onAddTrack: addPresetTrack,
  onRemoveTrack: askToDeleteTrack,
  onMoveTrack: moveTrackBy,
  onReorderTrack: (from, to) => scoreStore.apply(moveTrackTo(from, to)),
  onOpenTrackProps: (trackIndex) => openDialog("trackProps", { trackIndex }),
  // `since` goes to apply beside the edit, not into the edit itself.
  onSetTrackVolume: (index, volume, since) => scoreStore.apply(setTrackVolume(index, volume), since),
  onPreviewTrackVolume: previewTrackVolume,
  audioSection: <AudioSections />,
} satisfies Partial<LeftPanelProps>;

/** The left panel, at work on the open song. */
export function Tracks() {
  const isOpen = useStore(uiSettingsStore, (state) => state.isTrackPanelOpen);
  const tracks = useStore(scoreStore, (state) => state.model.tracks);
  const documentInstance = useStore(scoreStore, (state) => state.documentInstance);
  const activeTrackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const undoStack = useStore(scoreStore, (state) => state.undoStack);
  // map makes a new array at every call; the memo keeps the old one until the undo stack is
  // replaced, so other changes do not hand the panel new labels.
  const historyLabels = useMemo(() => undoStack.map(({ label }) => label), [undoStack]);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const mutedTracks = useStore(playbackStore, (state) => state.mutedTracks);
  const soloTracks = useStore(playbackStore, (state) => state.soloTracks);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  return (
    <LeftPanel
      {...HANDLERS}
      isOpen={isOpen}
      tracks={tracks}
      documentInstance={documentInstance}
      scoreViewMode={scoreViewMode}
      mutedTracks={mutedTracks}
      soloTracks={soloTracks}
      activeTrackIndex={activeTrackIndex}
      isPlaying={isPlaying}
      historyLabels={historyLabels}
    />
  );
}
