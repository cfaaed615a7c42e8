import type { ScoreViewMode, TrackModel, TrackPresetId } from "@quavrelle/model";
import type { ReactNode } from "react";

export interface LeftPanelProps {
  readonly isOpen: boolean;
  readonly onToggleOpen: () => void;
  readonly tracks: readonly TrackModel[];
  /** Changes with the open document. A volume waiting for playback to stop belongs to one document only. */
  readonly documentInstance: number;
  readonly scoreViewMode: ScoreViewMode;
  readonly mutedTracks: readonly number[];
  readonly soloTracks: readonly number[];
  readonly activeTrackIndex: number;
  readonly isPlaying: boolean;
  /** Of the edits that undo would revert, oldest first. */
  readonly historyLabels: readonly string[];
  readonly onToggleVisibility: (trackIndex: number) => void;
  readonly onToggleMute: (trackIndex: number) => void;
  readonly onToggleSolo: (trackIndex: number) => void;
  readonly onSelectTrack: (trackIndex: number) => void;
  readonly onAddTrack: (preset: TrackPresetId) => void;
  /** Asks before it deletes. */
  readonly onRemoveTrack: (trackIndex: number) => void;
  readonly onMoveTrack: (trackIndex: number, delta: number) => void;
  readonly onReorderTrack: (from: number, to: number) => void;
  readonly onOpenTrackProps: (trackIndex: number) => void;
  readonly onSetTrackVolume: (trackIndex: number, volume: number) => void;
  /** Lets the volume be heard without an edit. */
  readonly onPreviewTrackVolume: (trackIndex: number, volume: number) => void;
  /** Stands under the tabs' content. */
  readonly audioSection: ReactNode;
}

/** The tracks and the edit history; closed, a rail of track buttons. */
export function LeftPanel(_: LeftPanelProps) {
  return null;
}
