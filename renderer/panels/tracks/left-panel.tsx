/*
 * Switches between a rail and a panel with two tabs. A volume goes from a slider in the track list
 * to `usePendingVolumes`, which edits the song or, during playback, holds the value back and calls
 * the preview. Held values return as `pendingVolumes`, so that the sliders show them.
 */
import { type ReactNode, useState } from "react";
import { useStore } from "zustand";
import { PanelTabs } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { CollapsedRail } from "./collapsed-rail.tsx";
import { HistoryPanel } from "./history-panel.tsx";
import { usePendingVolumes } from "./pending-volumes.ts";
import { TrackActions } from "./track-actions.tsx";
import { TrackList } from "./track-list.tsx";

interface LeftPanelProps {
  /** Lets a volume be heard without an edit. */
  readonly onPreviewTrackVolume: (trackIndex: number, volume: number) => void;
  /** Stands under the tabs' content. */
  readonly audioSection: ReactNode;
}

/** The tracks and the edit history; closed, a rail of track buttons. */
export function LeftPanel({ onPreviewTrackVolume, audioSection }: LeftPanelProps) {
  const { t } = useT();
  const [tab, setTab] = useState<"tracks" | "history">("tracks");
  const isOpen = useStore(uiSettingsStore, (state) => state.isTrackPanelOpen);
  // Called before the early return, because hooks must run in the same order on every render.
  // Keeping the volumes here and not in the track list also lets them outlive a change of tab or a
  // closed panel while the song plays.
  const { pendingVolumes, setVolume } = usePendingVolumes(onPreviewTrackVolume);
  if (!isOpen) return <CollapsedRail />;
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
          <TrackList pendingVolumes={pendingVolumes} onVolumeChange={setVolume} />
          <TrackActions />
        </>
      ) : (
        <HistoryPanel />
      )}
      <div className="panel-foot">{audioSection}</div>
    </aside>
  );
}
