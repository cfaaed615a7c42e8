import type { TrackModel } from "@quavrelle/model";
import { type MouseEvent, useState } from "react";
import { ContextMenu, type MenuItem, useDragReorder } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import type { LeftPanelProps } from "./left-panel.tsx";
import { TrackRow } from "./track-row.tsx";

interface TrackListProps extends LeftPanelProps {
  readonly pendingVolumes: Readonly<Record<number, number>>;
  readonly onVolumeChange: (trackIndex: number, volume: number, since: number) => void;
}

interface OpenMenu {
  readonly x: number;
  readonly y: number;
  readonly trackIndex: number;
}

/** One row for each track. Rows can be dragged to another place. */
export function TrackList(props: TrackListProps) {
  const { tracks, activeTrackIndex, onSelectTrack, onReorderTrack } = props;
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const { dragProps, dragIndex, overIndex } = useDragReorder(onReorderTrack);

  function openMenu(event: MouseEvent, trackIndex: number) {
    event.preventDefault();
    onSelectTrack(trackIndex);
    setMenu({ x: event.clientX, y: event.clientY, trackIndex });
  }

  return (
    <>
      <ul className="tracks">
        {tracks.map((track, index) => (
          <TrackRow
            key={index}
            track={track}
            trackIndex={index}
            isCurrent={index === activeTrackIndex}
            isMuted={props.mutedTracks.includes(index)}
            isSolo={props.soloTracks.includes(index)}
            canSolo={tracks.length > 1}
            isVisible={props.scoreViewMode === "multi" ? isShown(track) : undefined}
            volume={props.pendingVolumes[index] ?? track.volume ?? 15}
            dragState={dragStateOf(index, dragIndex, overIndex)}
            dragProps={dragProps(index)}
            onSelect={onSelectTrack}
            onOpenProperties={props.onOpenTrackProps}
            onOpenMenu={openMenu}
            onToggleVisibility={props.onToggleVisibility}
            onToggleMute={props.onToggleMute}
            onToggleSolo={props.onToggleSolo}
            onVolumeChange={props.onVolumeChange}
          />
        ))}
      </ul>
      {menu && <TrackMenu {...props} {...menu} onClose={() => setMenu(null)} />}
    </>
  );
}

const isShown = (track: TrackModel): boolean => track.isVisibleOnMultiTrack !== false;

const dragStateOf = (index: number, dragIndex: number | null, overIndex: number | null) => {
  if (index === dragIndex) return "is-dragging";
  return index === overIndex ? "is-drop" : undefined;
};

function TrackMenu({
  x,
  y,
  trackIndex,
  onClose,
  ...props
}: LeftPanelProps & OpenMenu & { onClose: () => void }) {
  const { t } = useT();
  const last = props.tracks.length - 1;
  const items: readonly (MenuItem | false)[] = [
    {
      key: "properties",
      label: t("panel.track.menu.props"),
      onSelect: () => props.onOpenTrackProps(trackIndex),
    },
    trackIndex > 0 && {
      key: "up",
      label: t("panel.track.moveUp"),
      onSelect: () => props.onMoveTrack(trackIndex, -1),
    },
    trackIndex < last && {
      key: "down",
      label: t("panel.track.moveDown"),
      onSelect: () => props.onMoveTrack(trackIndex, 1),
    },
    last > 0 && { key: "divider", label: "", divider: true, onSelect: () => {} },
    last > 0 && {
      key: "delete",
      label: t("panel.track.menu.delete"),
      onSelect: () => props.onRemoveTrack(trackIndex),
    },
  ];
  return (
    <ContextMenu
      x={x}
      y={y}
      ariaLabel={t("panel.track.contextMenu")}
      items={items.filter((item) => item !== false)}
      onClose={onClose}
    />
  );
}
