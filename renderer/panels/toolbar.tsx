import type { MenuActionId } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { type ComponentProps, useEffect } from "react";
import { useStore } from "zustand";
import { runAction, useBottomPanelState } from "../actions/index.ts";
import {
  IconBottomPanel,
  IconCountIn,
  IconExport,
  IconInspector,
  IconLeftPanel,
  IconLoop,
  IconMetronome,
  IconNew,
  IconOpen,
  IconPause,
  IconPlay,
  IconPlayFromCursor,
  IconPrint,
  IconRedo,
  IconSave,
  IconSkipStart,
  IconStop,
  IconUndo,
  Select,
  ToolButton,
} from "../controls/index.ts";
import { documentViewStore, trailingScore } from "../editing/index.ts";
import { playbackStore, uiSettingsStore, useT, windowStore } from "../state/index.ts";

export const Toolbar = () => (
  <div className="toolbar">
    <div>
      <FileButtons />
      <Gap />
      <HistoryButtons />
      <Gap />
      <PlayerControls />
    </div>
    <SongName />
    <div>
      <ViewChoices />
      <Gap />
      <PanelToggles />
    </div>
  </div>
);

const Gap = () => <span className="gap" />;

interface ActionButtonProps extends ComponentProps<typeof ToolButton> {
  readonly action: MenuActionId;
}

/** A button that does what the menu's action does. */
const ActionButton = (props: ActionButtonProps) => (
  <ToolButton {...props} onClick={() => runAction(props.action)} />
);

function FileButtons() {
  const { t } = useT();
  const isDirty = useStore(trailingScore, (state) => state.dirty);
  return (
    <>
      <ActionButton action="file.new" label={t("app.toolbar.new")}>
        <IconNew />
      </ActionButton>
      <ActionButton action="file.open" label={t("app.toolbar.open")}>
        <IconOpen />
      </ActionButton>
      <ActionButton
        action="file.save"
        label={t(isDirty ? "app.toolbar.saveDirty" : "app.toolbar.save")}
        className={isDirty ? "is-dirty" : ""}
      >
        <IconSave />
      </ActionButton>
      <ActionButton action="file.exportGp" label={t("app.toolbar.exportGp")}>
        <IconExport />
      </ActionButton>
      <ActionButton action="file.print" label={t("app.toolbar.printPdf")}>
        <IconPrint />
      </ActionButton>
    </>
  );
}

function HistoryButtons() {
  const { t } = useT();
  const undoable = useStore(trailingScore, (state) => state.undoStack.at(-1)?.label);
  const redoable = useStore(trailingScore, (state) => state.redoStack.at(-1)?.label);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const hint = (label: MessageKey | undefined, plain: MessageKey, withLabel: MessageKey) =>
    label ? t(withLabel, { label: t(label) }) : t(plain);
  return (
    <>
      <ActionButton
        action="edit.undo"
        label={hint(undoable, "app.toolbar.undo", "app.toolbar.undoWith")}
        disabled={!undoable || isPlaying}
      >
        <IconUndo />
      </ActionButton>
      <ActionButton
        action="edit.redo"
        label={hint(redoable, "app.toolbar.redo", "app.toolbar.redoWith")}
        disabled={!redoable || isPlaying}
      >
        <IconRedo />
      </ActionButton>
    </>
  );
}

const SPEEDS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2].map((factor) => ({
  value: factor,
  label: `×${factor.toFixed(2)}`,
}));

/** Starting and stopping. Speed, loop, metronome and count-in can be set before anything can play. */
export function PlayerControls() {
  const { t } = useT();
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  const { isPlaying, playbackSpeed, isLoopEnabled, isMetronomeOn, isCountInOn } = useStore(playbackStore);
  const isSilent = sequencePort === null;

  useEffect(() => sequencePort?.setSpeed(playbackSpeed), [sequencePort, playbackSpeed]);

  return (
    <>
      <ActionButton action="play.fromStart" label={t("panel.player.playFromStart")} disabled={isSilent}>
        <IconSkipStart />
      </ActionButton>
      <ActionButton
        action="play.playPause"
        label={t("panel.player.playPauseTooltip")}
        aria-label={t("panel.player.playPause")}
        className={isPlaying ? "is-play is-on" : "is-play"}
        disabled={isSilent}
      >
        {isPlaying ? <IconPause /> : <IconPlay />}
      </ActionButton>
      <ToolButton label={t("panel.player.stop")} disabled={isSilent} onClick={() => sequencePort?.stop()}>
        <IconStop />
      </ToolButton>
      <ActionButton
        action="play.fromCursor"
        label={t("key.playFromCursor")}
        aria-label={t("panel.player.playFromCursor")}
        disabled={isSilent}
      >
        <IconPlayFromCursor />
      </ActionButton>
      <Select
        className="num"
        ariaLabel={t("panel.player.speed")}
        value={playbackSpeed}
        options={SPEEDS}
        returnFocus={false}
        onChange={playbackStore.setPlaybackSpeed}
      />
      <ActionButton action="play.loop" label={t("panel.player.loop")} pressed={isLoopEnabled}>
        <IconLoop />
      </ActionButton>
      <ActionButton action="play.metronome" label={t("panel.player.metronome")} pressed={isMetronomeOn}>
        <IconMetronome />
      </ActionButton>
      <ActionButton
        action="play.countIn"
        label={t("panel.player.countInTooltip")}
        aria-label={t("panel.player.countIn")}
        pressed={isCountInOn}
      >
        <IconCountIn />
      </ActionButton>
    </>
  );
}

function SongName() {
  const { t } = useT();
  const title = useStore(trailingScore, (state) => state.model.title);
  const isDirty = useStore(trailingScore, (state) => state.dirty);
  return (
    <h1 className="song-name">
      <span>{title || t("song.untitled")}</span>
      {isDirty && <i />}
    </h1>
  );
}

/** 50% to 200% in steps of 10. */
const ZOOM_OPTIONS = Array.from({ length: 16 }, (_, step) => ({
  value: (step + 5) / 10,
  label: `${(step + 5) * 10}%`,
}));

function ViewChoices() {
  const { t } = useT();
  const displayScale = useStore(uiSettingsStore, (state) => state.displayScale);
  const layoutMode = useStore(uiSettingsStore, (state) => state.layoutMode);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  return (
    <>
      <Select
        className="num"
        ariaLabel={t("app.toolbar.zoom")}
        value={displayScale}
        options={ZOOM_OPTIONS}
        returnFocus={false}
        onChange={uiSettingsStore.setDisplayScale}
      />
      <Select
        ariaLabel={t("app.toolbar.layout")}
        value={layoutMode}
        options={[
          { value: "page", label: t("app.toolbar.layoutPage") },
          { value: "horizontal", label: t("app.toolbar.layoutHorizontal") },
        ]}
        returnFocus={false}
        onChange={uiSettingsStore.setLayoutMode}
      />
      <Select
        ariaLabel={t("app.toolbar.scoreView")}
        value={scoreViewMode}
        options={[
          { value: "single", label: t("app.toolbar.scoreSingle") },
          { value: "multi", label: t("app.toolbar.scoreMulti") },
        ]}
        returnFocus={false}
        onChange={documentViewStore.setScoreViewMode}
      />
    </>
  );
}

function PanelToggles() {
  const { t } = useT();
  const isTrackPanelOpen = useStore(uiSettingsStore, (state) => state.isTrackPanelOpen);
  const isInspectorOpen = useStore(uiSettingsStore, (state) => state.isInspectorOpen);
  const { isOpen: isBottomPanelOpen } = useBottomPanelState();
  return (
    <span className="views">
      <ActionButton
        action="view.toggleLeftPanel"
        label={t("app.toolbar.toggleLeftPanel")}
        pressed={isTrackPanelOpen}
      >
        <IconLeftPanel />
      </ActionButton>
      <ActionButton
        action="view.togglePedalboard"
        label={t("app.toolbar.toggleBottomPanel")}
        pressed={isBottomPanelOpen}
      >
        <IconBottomPanel />
      </ActionButton>
      <ActionButton
        action="view.toggleInspector"
        label={t("app.toolbar.toggleInspector")}
        pressed={isInspectorOpen}
      >
        <IconInspector />
      </ActionButton>
    </span>
  );
}
