import type { ScoreViewMode, TrackModel, TrackPresetId } from "@quavrelle/model";
import { type ReactNode, useState } from "react";
import { PanelTabs } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { CollapsedRail } from "./collapsed-rail.tsx";
import { HistoryPanel } from "./history-panel.tsx";
import { usePendingVolumes } from "./pending-volumes.ts";
import { TrackActions } from "./track-actions.tsx";
import { TrackList } from "./track-list.tsx";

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
  readonly onMoveTrack: (trackIndex: number, delta: -1 | 1) => void;
  readonly onReorderTrack: (from: number, to: number) => void;
  readonly onOpenTrackProps: (trackIndex: number) => void;
  /** `since` is when the drag began that moves the volume: one drag is one step of undo. */
  readonly onSetTrackVolume: (trackIndex: number, volume: number, since?: number) => void;
  /** Lets the volume be heard without an edit. */
  readonly onPreviewTrackVolume: (trackIndex: number, volume: number) => void;
  /** Stands under the tabs' content. */
  readonly audioSection: ReactNode;
}

/** The tracks and the edit history; closed, a rail of track buttons. */
export function LeftPanel(props: LeftPanelProps) {
  const { t } = useT();
  const [tab, setTab] = useState<"tracks" | "history">("tracks");
  const { pendingVolumes, setVolume } = usePendingVolumes(props);
  if (!props.isOpen) return <CollapsedRail {...props} />;
  return (
    <aside className="left-panel" aria-label={t("panel.left.trackPanel")}>
      <PanelTabs
        ariaLabel={t("panel.left.a11y")}
        tabs={[
          { id: "tracks", label: t("panel.left.tab.tracks") },
          { id: "history", label: t("panel.left.tab.history") },
        ]}
        value={tab}
        onChange={setTab}
      />
      {tab === "tracks" ? (
        <>
          <TrackList {...props} pendingVolumes={pendingVolumes} onVolumeChange={setVolume} />
          <TrackActions {...props} />
        </>
      ) : (
        <HistoryPanel labels={props.historyLabels} />
      )}
      {props.audioSection}
    </aside>
  );
}
