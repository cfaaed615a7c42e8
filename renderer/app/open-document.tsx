import type { ReactNode } from "react";
import { useStore } from "zustand";
import { chooseBottomPanelTab, runAction, ScoreMenu } from "../actions/index.ts";
import { AudioCommandDial, useCaptureStatus, useNoteCapture } from "../audio-input/index.ts";
import type { Region as RegionName } from "../controls/index.ts";
import {
  AudioSections,
  Drawer,
  InputPalette,
  Inspector,
  LeftPanel,
  StatusBar,
  Toolbar,
} from "../panels/index.ts";
import { Score } from "../score/index.ts";
import { previewTrackVolume } from "../sound/index.ts";
import { openDialog, uiSettingsStore, windowStore } from "../state/index.ts";
import { ErrorBanner } from "./errors.tsx";

/** A part of the window that F6 leads to. It has no box of its own. */
export const Region = ({ name, children }: { name: RegionName; children: ReactNode }) => (
  <div className="region" data-region={name}>
    {children}
  </div>
);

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
const getScoreRect = () => document.querySelector(".score")?.getBoundingClientRect() ?? null;
const getSystemRect = (barIndex: number) =>
  windowStore.getState().scoreView?.systemRectForBar(barIndex) ?? null;
const showWarnings = () => chooseBottomPanelTab("warnings");

const Tools = () => <InputPalette noteCapture={useNoteCapture()} {...PALETTE_HANDLERS} />;

function OpenInspector() {
  const isOpen = useStore(uiSettingsStore, (state) => state.isInspectorOpen);
  return isOpen && <Inspector {...INSPECTOR_HANDLERS} />;
}

function Status() {
  const kernelFault = useStore(windowStore, (state) => state.kernelFault);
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

/** What stands in the window while a document is open. */
export const OpenDocument = () => (
  <>
    <Region name="tools">
      <Toolbar />
      <ErrorBanner />
    </Region>
    <Workspace />
    <ScoreMenu />
  </>
);
