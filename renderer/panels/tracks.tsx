import { actionLabel, type MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { type InstrumentKind, instrumentKindOf, type TrackModel, UNITY_VOLUME } from "@quavrelle/model";
import { type CSSProperties, type MouseEvent, useState } from "react";
import { useStore } from "zustand";
import { askToDeleteTrack, isActionAvailable, runAction } from "../actions/index.ts";
import {
  ContextMenu,
  classes,
  IconBass,
  IconChevronDown,
  IconChevronRight,
  IconChevronUp,
  IconDrums,
  IconElectricGuitar,
  IconGuitar,
  IconKeyboard,
  IconPlus,
  IconTrash,
  MenuAnchor,
  type MenuItem,
  PanelTabs,
  ToolButton,
  Tooltip,
  useDragReorder,
} from "../controls/index.ts";
import {
  documentViewStore,
  moveTrack,
  moveTrackTo,
  scoreStore,
  selectTrack,
  trailingScore,
} from "../editing/index.ts";
import { openDialog, playbackStore, trackColor, trackLabel, uiSettingsStore, useT } from "../state/index.ts";
import { AudioSections } from "./audio-sections.tsx";
import { usePressed, useWaitingMix } from "./mix.ts";
import { TrackRow } from "./track-row.tsx";

/** The tracks and the edit history; closed, a rail of track buttons. */
export function LeftPanel() {
  const { t } = useT();
  const [tab, setTab] = useState<"tracks" | "history">("tracks");
  const isOpen = useStore(uiSettingsStore, (state) => state.isTrackPanelOpen);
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
          <TrackList />
          <TrackActions />
        </>
      ) : (
        <HistoryPanel />
      )}
      <div className="panel-foot">
        <AudioSections />
      </div>
    </aside>
  );
}

/** One row for each track. Rows can be dragged to another place. */
function TrackList() {
  const waiting = useWaitingMix();
  const tracks = useStore(trailingScore, (state) => state.model.tracks);
  const activeTrackIndex = useStore(trailingScore, (state) => state.selection.focus.trackIndex);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const muted = usePressed("mute");
  const solo = usePressed("solo");
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  /** The last instrument on the page can't be hidden. */
  const hasOneShown = tracks.filter((track) => isShown(track) && !track.staffOfPrevious).length === 1;
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const { dragProps, dragIndex, overIndex } = useDragReorder((from, to) =>
    scoreStore.apply(moveTrackTo(from, to)),
  );

  function openMenu(event: MouseEvent, trackIndex: number) {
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
            isMuted={muted.has(index)}
            isSolo={solo.has(index)}
            canSolo={tracks.length > 1}
            isVisible={scoreViewMode === "multi" ? isShown(track) : undefined}
            isVisibilityFixed={isPlaying || (hasOneShown && isShown(track))}
            volume={waiting[index]?.volume ?? track.volume ?? UNITY_VOLUME}
            dragState={dragStateOf(index, dragIndex, overIndex)}
            dragProps={dragProps(index)}
            onOpenMenu={openMenu}
          />
        ))}
      </ul>
      {menu && <TrackMenu {...menu} onClose={() => setMenu(null)} />}
    </>
  );
}

const isShown = (track: TrackModel): boolean => track.isVisibleOnMultiTrack !== false;

const dragStateOf = (index: number, dragIndex: number | null, overIndex: number | null) => {
  if (index === dragIndex) return "is-dragging";
  return index === overIndex ? "is-drop" : undefined;
};

interface OpenMenu {
  readonly x: number;
  readonly y: number;
  readonly trackIndex: number;
}

interface TrackMenuProps extends OpenMenu {
  readonly onClose: () => void;
}

/** The row's track is the current one by now. */
function TrackMenu({ x, y, trackIndex, onClose }: TrackMenuProps) {
  const { t } = useT();
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const score = useStore(trailingScore);
  const can = (id: MenuActionId) => isActionAvailable(id, { ...score, isPlaying });
  const move = (delta: -1 | 1) => () => scoreStore.apply(moveTrack(trackIndex, delta));
  const items: readonly (MenuItem | false)[] = [
    {
      key: "properties",
      label: t("panel.track.menu.props"),
      onSelect: () => openDialog("trackProps", { trackIndex }),
    },
    can("track.moveUp") && { key: "up", label: t("panel.track.moveUp"), onSelect: move(-1) },
    can("track.moveDown") && { key: "down", label: t("panel.track.moveDown"), onSelect: move(1) },
    can("track.delete") && { key: "divider", label: "", divider: true, onSelect: () => {} },
    can("track.delete") && {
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

const NEW_TRACKS = [
  "track.addStandard",
  "track.addDropD",
  "track.addSevenString",
  "track.addBass",
  "track.addDrums",
  "track.addPiano",
  "track.addGrandPiano",
] as const;

/** What can be done to the list of tracks, and to the current one in it. */
function TrackActions() {
  const { t } = useT();
  return (
    <div className="list-actions">
      <MenuAnchor
        label={t("panel.track.presetMenu")}
        items={NEW_TRACKS.map((id) => ({
          key: id,
          label: actionLabel(id, t),
          onSelect: () => runAction(id),
        }))}
      >
        {(trigger) => (
          <ToolButton label={t("panel.track.add")} className="is-mini" {...trigger}>
            <IconPlus size={14} />
          </ToolButton>
        )}
      </MenuAnchor>
      <TrackAction id="track.moveUp" label="panel.track.moveUp" Icon={IconChevronUp} />
      <TrackAction id="track.moveDown" label="panel.track.moveDown" Icon={IconChevronDown} />
      <TrackAction id="track.delete" label="panel.track.removeActive" Icon={IconTrash} />
    </div>
  );
}

interface TrackActionProps {
  id: MenuActionId;
  label: MessageKey;
  Icon: typeof IconTrash;
}

/** A button for the current track, at rest while there is nothing for it to do. */
function TrackAction({ id, label, Icon }: TrackActionProps) {
  const { t } = useT();
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const isAvailable = useStore(trailingScore, (score) => isActionAvailable(id, { ...score, isPlaying }));
  return (
    <ToolButton label={t(label)} className="is-mini" disabled={!isAvailable} onClick={() => runAction(id)}>
      <Icon size={14} />
    </ToolButton>
  );
}

/** The edits that undo would revert, newest first. */
function HistoryPanel() {
  const { t } = useT();
  const undoStack = useStore(trailingScore, (state) => state.undoStack);
  if (undoStack.length === 0) return <p className="no-history">{t("panel.history.empty")}</p>;
  return (
    <ul className="history">
      {undoStack.toReversed().map(({ label }, index) => (
        <li key={`${index}:${label}`} className={index === 0 ? "list-row is-current" : "list-row"}>
          {index === 0 && <span className="tag">{t("panel.history.current")}</span>}
          {t(label)}
        </li>
      ))}
    </ul>
  );
}

/** What remains of the closed panel: one button for each track. */
function CollapsedRail() {
  const translator = useT();
  const tracks = useStore(trailingScore, (state) => state.model.tracks);
  const activeTrackIndex = useStore(trailingScore, (state) => state.selection.focus.trackIndex);
  const muted = usePressed("mute");
  const open = translator.t("panel.left.open");
  return (
    <aside className="rail" aria-label={translator.t("panel.left.collapsed")}>
      <Tooltip label={open} placement="right">
        <button type="button" className="icon-btn" onClick={uiSettingsStore.toggleTrackPanel}>
          <IconChevronRight size={12} />
        </button>
      </Tooltip>
      {tracks.map((track, index) => {
        const isCurrent = index === activeTrackIndex;
        const className = classes("icon-btn", isCurrent && "is-current", muted.has(index) && "is-muted");
        return (
          <Tooltip key={index} label={trackLabel(translator, track, index)} placement="right">
            <button
              type="button"
              className={className}
              style={{ "--track": trackColor(index, track.color) } as CSSProperties}
              aria-current={isCurrent || undefined}
              onClick={() => selectTrack(index)}
            >
              <TrackIcon track={track} />
            </button>
          </Tooltip>
        );
      })}
    </aside>
  );
}

const ICONS: Readonly<Record<InstrumentKind, typeof IconGuitar>> = {
  electricGuitar: IconElectricGuitar,
  steelGuitar: IconGuitar,
  nylonGuitar: IconGuitar,
  pluckedOther: IconGuitar,
  electricBass: IconBass,
  acousticBass: IconBass,
  synthesized: IconKeyboard,
  percussion: IconDrums,
};

function TrackIcon({ track }: { track: TrackModel }) {
  const Icon = ICONS[instrumentKindOf(track)];
  return <Icon size={15} />;
}
