/*
 * Lays out the open document in regions around the score. Small wrapper components hold the
 * subscriptions and hooks, so a change in one of them does not redraw the whole workspace. The
 * constant functions read the page or a store when they are called, and not when the workspace is
 * drawn.
 */
import { useStore } from "zustand";
import { AudioCommandDial, useCaptureStatus, useNoteCapture } from "../../audio-input/index.ts";
import { openDialog } from "../../dialogs/frame/index.ts";
import { Inspector } from "../../inspector/index.ts";
import { InputPalette, LeftPanel, StatusBar } from "../../panels/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { runAction } from "../actions/index.ts";
import { chooseBottomPanelTab } from "../bottom-panel-state.ts";
import { previewTrackVolume } from "../engine.ts";
import { windowStore } from "../window-store.ts";
import { AudioSections } from "./audio-sections.tsx";
import { Drawer } from "./drawer.tsx";
import { Region } from "./region.tsx";
import { Score } from "./score.tsx";

/**
 * The open document: the score, and the panels around it. Each of them reads what it shows, so that an edit draws only
 * those that it changes.
 */
export const Workspace = () => (
  <>
    <Region name="tools">
      <Tools />
    </Region>
    <div className="workspace">
      <Region name="tracks">
        <LeftPanel onPreviewTrackVolume={previewTrackVolume} audioSection={<AudioSections />} />
      </Region>
      <Score />
      <Region name="inspector">
        <OpenInspector />
      </Region>
    </div>
    <Region name="bottom">
      <Drawer />
      <Status />
    </Region>
    <AudioCommandDial getScoreRect={getScoreRect} getSystemRect={getSystemRect} />
  </>
);

/** The same functions at every drawing, so that tools and sections are drawn again only when they change. */
const PALETTE_HANDLERS = {
  // Editors for the selected note go through runAction, while the tuner, calibration and recording
  // are opened as dialogs directly.
  onOpenTuplet: () => runAction("note.tuplet"),
  onOpenBendEditor: () => runAction("note.bend"),
  onOpenTuner: () => openDialog("tuner"),
  onOpenCalibration: () => openDialog("calibration", { origin: "palette" }),
  onOpenRecord: () => openDialog("record"),
};
const INSPECTOR_HANDLERS = {
  onOpenBendEditor: () => runAction("note.bend"),
  onOpenWhammyEditor: () => runAction("note.whammy"),
  onOpenSection: () => runAction("bar.section"),
  onOpenTimeKey: () => runAction("bar.timeKey"),
  onOpenTuning: () => runAction("track.tuning"),
};
/**
 * Measured at each call, as scrolling and resizing move the score. The result is null when no
 * score is in the page.
 */
const getScoreRect = () => document.querySelector(".score")?.getBoundingClientRect() ?? null;
/**
 * The probe is stored by the score view through Score. Null stands both for no probe yet and for a
 * bar without a rectangle.
 */
const getSystemRect = (barIndex: number) =>
  windowStore.getState().geometryProbe?.systemRectForBar(barIndex) ?? null;
const showWarnings = () => chooseBottomPanelTab("warnings");

/**
 * The capture hook is called in this small component, so its changes redraw the palette and not
 * the score.
 */
const Tools = () => <InputPalette noteCapture={useNoteCapture()} {...PALETTE_HANDLERS} />;

function OpenInspector() {
  // A closed inspector is not mounted at all, so any state held inside it is lost on closing.
  const isOpen = useStore(uiSettingsStore, (state) => state.isInspectorOpen);
  return isOpen && <Inspector {...INSPECTOR_HANDLERS} />;
}

function Status() {
  const kernelFault = useStore(windowStore, (state) => state.kernelFault);
  // Selects the length and not the list, so another list of the same length does not redraw the
  // status bar.
  const unsupportedCount = useStore(windowStore, (state) => state.unsupported.length);
  return (
    <StatusBar
      onShowWarnings={showWarnings}
      unsupportedCount={unsupportedCount}
      kernelFault={kernelFault}
      captureStatus={useCaptureStatus()}
    />
  );
}
