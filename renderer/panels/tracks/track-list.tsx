/*
 * Draws the song's tracks as rows and joins to each, by its index, what the stores and the waiting
 * volumes say about it. Dropping a dragged row applies `moveTrackTo`. A right click selects the
 * track and opens `TrackMenu` at the pointer, with entries for its properties, its place and its
 * deletion. Edits go to the score store, and its change renders the rows again.
 */
import type { TrackModel } from "@quavrelle/model";
import { type MouseEvent, useState } from "react";
import { useStore } from "zustand";
import { ContextMenu, type MenuItem, useDragReorder } from "../../controls/index.ts";
import { openDialog } from "../../dialogs/frame/index.ts";
import {
  documentViewStore,
  moveTrack,
  moveTrackTo,
  playbackStore,
  scoreStore,
  selectTrack,
} from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { askToDeleteTrack } from "./track-edits.tsx";
import { TrackRow } from "./track-row.tsx";

interface TrackListProps {
  /**
   * By track index. An entry wins over the track's own volume, and 15 is shown where there is
   * neither. A waiting 0 counts as a volume, since `??` passes over null and undefined only.
   */
  readonly pendingVolumes: Readonly<Record<number, number>>;
  readonly onVolumeChange: (trackIndex: number, volume: number, since: number) => void;
}

/**
 * The point is in viewport coordinates, taken from the mouse event.
 */
interface OpenMenu {
  readonly x: number;
  readonly y: number;
  readonly trackIndex: number;
}

/** One row for each track. Rows can be dragged to another place. */
export function TrackList({ pendingVolumes, onVolumeChange }: TrackListProps) {
  const tracks = useStore(scoreStore, (state) => state.model.tracks);
  const activeTrackIndex = useStore(scoreStore, (state) => state.selection.focus.trackIndex);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const mutedTracks = useStore(playbackStore, (state) => state.mutedTracks);
  const soloTracks = useStore(playbackStore, (state) => state.soloTracks);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  // Rows stand in track order, so the row indices of a drag serve as track indices unchanged.
  const { dragProps, dragIndex, overIndex } = useDragReorder((from, to) =>
    scoreStore.apply(moveTrackTo(from, to)),
  );

  function openMenu(event: MouseEvent, trackIndex: number) {
    // Keeps the browser's own context menu from opening over this one.
    event.preventDefault();
    selectTrack(trackIndex);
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
            isMuted={mutedTracks.includes(index)}
            isSolo={soloTracks.includes(index)}
            canSolo={tracks.length > 1}
            isVisible={scoreViewMode === "multi" ? isShown(track) : undefined}
            volume={pendingVolumes[index] ?? track.volume ?? 15}
            dragState={dragStateOf(index, dragIndex, overIndex)}
            dragProps={dragProps(index)}
            onOpenMenu={openMenu}
            onVolumeChange={onVolumeChange}
          />
        ))}
      </ul>
      {menu && <TrackMenu {...menu} trackCount={tracks.length} onClose={() => setMenu(null)} />}
    </>
  );
}

/**
 * Only an explicit `false` hides a track; one that has no value here counts as shown.
 */
const isShown = (track: TrackModel): boolean => track.isVisibleOnMultiTrack !== false;

/**
 * The dragged row keeps its mark even while it is also the one under the pointer. Dragging row 1
 * over row 3 marks 1 as dragging and 3 as the drop place. Where both indices are null, no row
 * matches.
 */
const dragStateOf = (index: number, dragIndex: number | null, overIndex: number | null) => {
  if (index === dragIndex) return "is-dragging";
  return index === overIndex ? "is-drop" : undefined;
};

interface TrackMenuProps extends OpenMenu {
  readonly trackCount: number;
  readonly onClose: () => void;
}

function TrackMenu({ x, y, trackIndex, trackCount, onClose }: TrackMenuProps) {
  const { t } = useT();
  // Returns a handler, so that nothing moves until the entry is chosen.
  const move = (delta: -1 | 1) => () => scoreStore.apply(moveTrack(trackIndex, delta));
  // An entry that doesn't apply is `false` and is filtered out before the menu gets the list. The
  // first of two tracks keeps properties, down, divider and delete; a lone track keeps properties
  // only.
  const items: readonly (MenuItem | false)[] = [
    {
      key: "properties",
      label: t("panel.track.menu.props"),
      onSelect: () => openDialog("trackProps", { trackIndex }),
    },
    trackIndex > 0 && { key: "up", label: t("panel.track.moveUp"), onSelect: move(-1) },
    trackIndex < trackCount - 1 && { key: "down", label: t("panel.track.moveDown"), onSelect: move(1) },
    trackCount > 1 && { key: "divider", label: "", divider: true, onSelect: () => {} },
    trackCount > 1 && {
      key: "delete",
      label: t("panel.track.menu.delete"),
      onSelect: () => askToDeleteTrack(trackIndex),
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
