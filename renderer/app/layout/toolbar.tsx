/*
 * Draws the row of tools for an open document. The toolbar itself reads no store: each group
 * subscribes to the fields it shows, so a change redraws that group and leaves the others alone.
 * File and history buttons send a named action to runAppAction, whereas the selects and side panel
 * switches call the stores' own functions. Nothing is kept in local state, so a button shows a new
 * state only after a store has changed.
 */
import type { MessageKey } from "@quavrelle/i18n";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import type { HistoryEntry } from "../../contracts/index.ts";
import { Select, Tooltip } from "../../controls/index.ts";
import { documentViewStore, playbackStore, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import {
  IconBottomPanel,
  IconExport,
  IconInspector,
  IconLeftPanel,
  IconNew,
  IconOpen,
  IconPrint,
  IconRedo,
  IconSave,
  IconUndo,
} from "../../icons/index.ts";
import { PlayerControls } from "../../panels/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { runAppAction } from "../actions/index.ts";
import { toggleBottomPanel } from "../bottom-panel-state.ts";
import { playFromCursor } from "../transport.ts";
import { windowStore } from "../window-store.ts";
import { useBottomPanelState } from "./use-bottom-panel-state.ts";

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

interface ToolProps {
  label: string;
  onClick: () => void;
  children: ReactNode;
  disabled?: boolean;
  className?: string;
}

/**
 * The label goes only to the tooltip; onClick, disabled and children reach the button through the
 * rest spread. That spread stands last, so a property added to ToolProps overrides an attribute of
 * the same name set before it.
 */
const Tool = ({ label, className = "", ...button }: ToolProps) => (
  <Tooltip label={label} placement="bottom">
    <button type="button" className={`icon-btn ${className}`} {...button} />
  </Tooltip>
);

function FileButtons() {
  const { t } = useT();
  // Unsaved changes alter the label and the class of the save button but never disable it, so a
  // song without changes can be saved too.
  const isDirty = useStore(scoreStore, (state) => state.dirty);
  return (
    <>
      <Tool label={t("app.toolbar.new")} onClick={() => runAppAction("new")}>
        <IconNew />
      </Tool>
      <Tool label={t("app.toolbar.open")} onClick={() => runAppAction("open")}>
        <IconOpen />
      </Tool>
      <Tool
        label={t(isDirty ? "app.toolbar.saveDirty" : "app.toolbar.save")}
        className={isDirty ? "is-dirty" : ""}
        onClick={() => runAppAction("save")}
      >
        <IconSave />
      </Tool>
      <Tool label={t("app.toolbar.exportGp")} onClick={() => runAppAction("exportGp")}>
        <IconExport />
      </Tool>
      <Tool label={t("app.toolbar.printPdf")} onClick={() => runAppAction("print")}>
        <IconPrint />
      </Tool>
    </>
  );
}

function HistoryButtons() {
  const { t } = useT();
  // The last entry of each stack supplies the label. On an empty stack at(-1) gives undefined,
  // which selects the plain label and disables the button.
  const undoable = useStore(scoreStore, (state) => state.undoStack.at(-1));
  const redoable = useStore(scoreStore, (state) => state.redoStack.at(-1));
  // Both buttons are also disabled while the song plays, whatever the stacks hold.
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  // An entry's label is itself a message key, so it is translated first and then set into the
  // longer text, the one that names the step.
  const hint = (entry: HistoryEntry | undefined, plain: MessageKey, withLabel: MessageKey) =>
    entry ? t(withLabel, { label: t(entry.label as MessageKey) }) : t(plain);
  return (
    <>
      <Tool
        label={hint(undoable, "app.toolbar.undo", "app.toolbar.undoWith")}
        disabled={!undoable || isPlaying}
        onClick={() => runAppAction("undo")}
      >
        <IconUndo />
      </Tool>
      <Tool
        label={hint(redoable, "app.toolbar.redo", "app.toolbar.redoWith")}
        disabled={!redoable || isPlaying}
        onClick={() => runAppAction("redo")}
      >
        <IconRedo />
      </Tool>
    </>
  );
}

function Player() {
  // Subscribed here and not in Toolbar, so that a new port redraws the player alone.
  const sequencePort = useStore(windowStore, (state) => state.sequencePort);
  return <PlayerControls sequencePort={sequencePort} onPlayFromCursor={playFromCursor} />;
}

function SongName() {
  const { t } = useT();
  const title = useStore(scoreStore, (state) => state.model.title);
  // The empty i element below is the mark for unsaved changes; it carries no text.
  const isDirty = useStore(scoreStore, (state) => state.dirty);
  return (
    <div className="song-name">
      <span>{title || t("song.untitled")}</span>
      {isDirty && <i />}
    </div>
  );
}

function ViewChoices() {
  const { t } = useT();
  // The scale is a factor, not a percentage: step 8 of ZOOM_OPTIONS gives 13 / 10 = 1.3 with the
  // label 130%. Dividing whole numbers gives exactly the number written 1.3, which adding up
  // tenths would not always do.
  const displayScale = useStore(uiSettingsStore, (state) => state.displayScale);
  const layoutMode = useStore(uiSettingsStore, (state) => state.layoutMode);
  // This choice lives in documentViewStore, while zoom and layout live in uiSettingsStore, so the
  // setters below belong to different stores.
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
  // Taken from the hook and not from the bare setting, because bottomPanelState also weighs the
  // import warnings and the dismissed ones. Drawer reads the same hook, so the switch shows what
  // the panel does.
  const { isOpen: isBottomPanelOpen } = useBottomPanelState();
  return (
    <span className="views">
      <PanelToggle
        label={t("app.toolbar.toggleLeftPanel")}
        isOpen={isTrackPanelOpen}
        onToggle={uiSettingsStore.toggleTrackPanel}
      >
        <IconLeftPanel />
      </PanelToggle>
      <PanelToggle
        label={t("app.toolbar.toggleBottomPanel")}
        isOpen={isBottomPanelOpen}
        onToggle={toggleBottomPanel}
      >
        <IconBottomPanel />
      </PanelToggle>
      <PanelToggle
        label={t("app.toolbar.toggleInspector")}
        isOpen={isInspectorOpen}
        onToggle={uiSettingsStore.toggleInspector}
      >
        <IconInspector />
      </PanelToggle>
    </span>
  );
}

interface PanelToggleProps {
  label: string;
  isOpen: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/**
 * The pressed state is given twice, as a class for the eye and as aria-pressed for assistive
 * technology; both follow isOpen, so they cannot drift apart.
 */
const PanelToggle = ({ label, isOpen, onToggle, children }: PanelToggleProps) => (
  <Tooltip label={label} placement="bottom">
    <button
      type="button"
      className={isOpen ? "icon-btn is-on" : "icon-btn"}
      aria-pressed={isOpen}
      onClick={onToggle}
    >
      {children}
    </button>
  </Tooltip>
);
