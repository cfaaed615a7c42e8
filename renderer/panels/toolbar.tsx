import type { MessageKey } from "@quavrelle/i18n";
import { useEffect } from "react";
import { useStore } from "zustand";
import { playFromCursor, runAction, toggleBottomPanel, useBottomPanelState } from "../actions/index.ts";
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
import { documentViewStore, scoreStore } from "../editing/index.ts";
import { playbackStore, type SequencePort, uiSettingsStore, useT, windowStore } from "../state/index.ts";

const SPEEDS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2].map((factor) => ({
  value: factor,
  label: `×${factor.toFixed(2)}`,
}));

interface PlayerControlsProps {
  /** Null while nothing can play. */
  readonly sequencePort: SequencePort | null;
  readonly onPlayFromCursor: () => void;
}

/** The transport group of the toolbar. Speed, loop, metronome and count-in can be set before anything can play. */
export function PlayerControls({ sequencePort, onPlayFromCursor }: PlayerControlsProps) {
  const { t } = useT();
  const { isPlaying, playbackSpeed, isLoopEnabled, isMetronomeOn, isCountInOn } = useStore(playbackStore);
  const isSilent = sequencePort === null;

  useEffect(() => sequencePort?.setSpeed(playbackSpeed), [sequencePort, playbackSpeed]);

  function playFromStart() {
    sequencePort?.stop();
    sequencePort?.play();
  }

  return (
    <>
      <ToolButton
        label={t("panel.player.playFromStart")}
        action="play.fromStart"
        disabled={isSilent}
        onClick={playFromStart}
      >
        <IconSkipStart />
      </ToolButton>
      <ToolButton
        label={t("panel.player.playPause")}
        action="play.playPause"
        className={isPlaying ? "is-play is-on" : "is-play"}
        disabled={isSilent}
        onClick={() => sequencePort?.playPause()}
      >
        {isPlaying ? <IconPause /> : <IconPlay />}
      </ToolButton>
      <ToolButton label={t("panel.player.stop")} disabled={isSilent} onClick={() => sequencePort?.stop()}>
        <IconStop />
      </ToolButton>
      <ToolButton
        label={t("panel.player.playFromCursor")}
        action="play.fromCursor"
        disabled={isSilent}
        onClick={onPlayFromCursor}
      >
        <IconPlayFromCursor />
      </ToolButton>
      <Select
        className="num"
        ariaLabel={t("panel.player.speed")}
        value={playbackSpeed}
        options={SPEEDS}
        returnFocus={false}
        onChange={playbackStore.setPlaybackSpeed}
      />
      <ToolButton
        label={t("panel.player.loop")}
        action="play.loop"
        pressed={isLoopEnabled}
        onClick={playbackStore.toggleLoop}
      >
        <IconLoop />
      </ToolButton>
      <ToolButton
        label={t("panel.player.metronome")}
        pressed={isMetronomeOn}
        onClick={playbackStore.toggleMetronome}
      >
        <IconMetronome />
      </ToolButton>
      <ToolButton
        label={t("panel.player.countInTooltip")}
        aria-label={t("panel.player.countIn")}
        pressed={isCountInOn}
        onClick={playbackStore.toggleCountIn}
      >
        <IconCountIn />
      </ToolButton>
    </>
  );
}

/** 50% to 200% in steps of 10. */
const ZOOM_OPTIONS = Array.from({ length: 16 }, (_, step) => ({
  value: (step + 5) / 10,
  label: `${(step + 5) * 10}%`,
}));

export const Toolbar = () => (
  <div className="toolbar">
    <FileButtons />
    <Gap />
    <HistoryButtons />
    <Gap />
    <Player />
    <SongName />
    <ViewChoices />
    <Gap />
    <PanelToggles />
  </div>
);

const Gap = () => <span className="gap" />;

function FileButtons() {
  const { t } = useT();
  const isDirty = useStore(scoreStore, (state) => state.dirty);
  return (
    <>
      <ToolButton label={t("app.toolbar.new")} action="file.new" onClick={() => runAction("file.new")}>
        <IconNew />
      </ToolButton>
      <ToolButton label={t("app.toolbar.open")} action="file.open" onClick={() => runAction("file.open")}>
        <IconOpen />
      </ToolButton>
      <ToolButton
        label={t(isDirty ? "app.toolbar.saveDirty" : "app.toolbar.save")}
        action="file.save"
        className={isDirty ? "is-dirty" : ""}
        onClick={() => runAction("file.save")}
      >
        <IconSave />
      </ToolButton>
      <ToolButton
        label={t("app.toolbar.exportGp")}
        action="file.exportGp"
        onClick={() => runAction("file.exportGp")}
      >
        <IconExport />
      </ToolButton>
      <ToolButton
        label={t("app.toolbar.printPdf")}
        action="file.print"
        onClick={() => runAction("file.print")}
      >
        <IconPrint />
      </ToolButton>
    </>
  );
}

function HistoryButtons() {
  const { t } = useT();
  const undoable = useStore(scoreStore, (state) => state.undoStack.at(-1)?.label);
  const redoable = useStore(scoreStore, (state) => state.redoStack.at(-1)?.label);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const hint = (label: string | undefined, plain: MessageKey, withLabel: MessageKey) =>
    label ? t(withLabel, { label: t(label as MessageKey) }) : t(plain);
  return (
    <>
      <ToolButton
        label={hint(undoable, "app.toolbar.undo", "app.toolbar.undoWith")}
        action="edit.undo"
        disabled={!undoable || isPlaying}
        onClick={() => runAction("edit.undo")}
      >
        <IconUndo />
      </ToolButton>
      <ToolButton
        label={hint(redoable, "app.toolbar.redo", "app.toolbar.redoWith")}
        action="edit.redo"
        disabled={!redoable || isPlaying}
        onClick={() => runAction("edit.redo")}
      >
        <IconRedo />
      </ToolButton>
    </>
  );
}

function Player() {
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  return <PlayerControls sequencePort={sequencePort} onPlayFromCursor={playFromCursor} />;
}

function SongName() {
  const { t } = useT();
  const title = useStore(scoreStore, (state) => state.model.title);
  const isDirty = useStore(scoreStore, (state) => state.dirty);
  return (
    <h1 className="song-name">
      <span>{title || t("song.untitled")}</span>
      {isDirty && <i />}
    </h1>
  );
}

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
      <ToolButton
        label={t("app.toolbar.toggleLeftPanel")}
        pressed={isTrackPanelOpen}
        onClick={uiSettingsStore.toggleTrackPanel}
      >
        <IconLeftPanel />
      </ToolButton>
      <ToolButton
        label={t("app.toolbar.toggleBottomPanel")}
        action="view.togglePedalboard"
        pressed={isBottomPanelOpen}
        onClick={toggleBottomPanel}
      >
        <IconBottomPanel />
      </ToolButton>
      <ToolButton
        label={t("app.toolbar.toggleInspector")}
        pressed={isInspectorOpen}
        onClick={uiSettingsStore.toggleInspector}
      >
        <IconInspector />
      </ToolButton>
    </span>
  );
}
