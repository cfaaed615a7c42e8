import { useStore } from "zustand";
import { openDialog } from "../../dialogs/frame/index.ts";
import { InputPalette, StatusBar } from "../../panels/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { runAction } from "../actions/index.ts";
import { chooseBottomPanelTab } from "../bottom-panel-state.ts";
import { captureStatus, Inspector, noteCapture } from "../stand-ins.tsx";
import { windowStore } from "../window-store.ts";
import { Drawer } from "./drawer.tsx";
import { Score } from "./score.tsx";
import { Tracks } from "./tracks.tsx";

/** The same functions at every drawing, so that the tools are drawn again only when they change. */
const PALETTE_HANDLERS = {
  onOpenTuplet: () => runAction("note.tuplet"),
  onOpenBendEditor: () => runAction("note.bend"),
  onOpenTuner: () => openDialog("tuner"),
  onOpenCalibration: () => openDialog("calibration", { origin: "palette" }),
  onOpenRecord: () => openDialog("record"),
};
const showWarnings = () => chooseBottomPanelTab("warnings");

/** The open document: the score, and the panels around it. */
export function Workspace() {
  const isInspectorOpen = useStore(uiSettingsStore, (state) => state.isInspectorOpen);
  const kernelFault = useStore(windowStore, (state) => state.kernelFault);
  const unsupportedCount = useStore(windowStore, (state) => state.unsupported.length);
  return (
    <>
      <InputPalette noteCapture={noteCapture} {...PALETTE_HANDLERS} />
      <div className="workspace">
        <Tracks />
        <Score />
        {isInspectorOpen && <Inspector />}
      </div>
      <Drawer />
      <StatusBar
        onShowWarnings={showWarnings}
        unsupportedCount={unsupportedCount}
        kernelFault={kernelFault}
        captureStatus={captureStatus}
      />
    </>
  );
}
