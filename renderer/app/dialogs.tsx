import { type ComponentType, lazy } from "react";
import { useStore } from "zustand";
import { loadInputDialogs, useInputLatencyMs } from "../audio-input/index.ts";
import type { DialogProps, DialogTable } from "../dialogs/frame/index.ts";
import { DeleteTrackDialog } from "../panels/index.ts";
import { getEngine } from "./engine.ts";
import { windowStore } from "./window-store.ts";

const about = () => import("../dialogs/about/index.ts");
const curves = () => import("../dialogs/curves/index.ts");
const exports = () => import("../dialogs/export/index.ts");
const settings = () => import("../dialogs/settings/index.ts");
const song = () => import("../dialogs/song/index.ts");

/** What draws a dialog, loaded when it is opened. */
const from = <Room, Props>(load: () => Promise<Room>, choose: (room: Room) => ComponentType<Props>) =>
  lazy(async () => ({ default: choose(await load()) }));

const SettingsDialog = from(settings, (room) => room.SettingsDialog);

/** The settings, with what the audio engine measures. */
function Settings({ tab }: DialogProps["settings"]) {
  const latency = useStore(windowStore, (state) => state.latency);
  return <SettingsDialog tab={tab} latency={latency} inputLatencyMs={useInputLatencyMs()} />;
}

const CalibrationDialog = from(loadInputDialogs, (room) => room.CalibrationDialog);
const TunerDialog = from(loadInputDialogs, (room) => room.TunerDialog);
const RecordDialog = from(loadInputDialogs, (room) => room.RecordDialog);

const pausePlayback = () => windowStore.getState().sequencePort?.pause();

/** One row for each dialog of the window: whether it edits the song, and what draws it. */
export const DIALOGS: DialogTable = {
  bend: { editsSong: true, Dialog: from(curves, (room) => room.BendEditorDialog) },
  whammy: { editsSong: true, Dialog: from(curves, (room) => room.WhammyEditorDialog) },
  tuplet: { editsSong: true, Dialog: from(song, (room) => room.TupletDialog) },
  section: { editsSong: true, Dialog: from(song, (room) => room.SectionDialog) },
  timeKey: { editsSong: true, Dialog: from(song, (room) => room.TimeKeySignatureDialog) },
  tuning: { editsSong: true, Dialog: from(song, (room) => room.TuningDialog) },
  trackProps: { editsSong: true, Dialog: from(song, (room) => room.TrackPropertiesDialog) },
  deleteTrack: { editsSong: true, Dialog: DeleteTrackDialog },
  pdf: { editsSong: false, Dialog: from(exports, (room) => room.PdfExportDialog) },
  exportGp: { editsSong: false, Dialog: from(exports, (room) => room.ExportGpDialog) },
  about: { editsSong: false, Dialog: from(about, (room) => room.AboutDialog) },
  settings: { editsSong: false, Dialog: Settings },
  licenses: { editsSong: false, Dialog: from(about, (room) => room.LicensesDialog) },
  calibration: { editsSong: false, Dialog: () => <CalibrationDialog getEngine={getEngine} /> },
  tuner: { editsSong: false, Dialog: () => <TunerDialog getEngine={getEngine} /> },
  record: {
    editsSong: false,
    Dialog: () => <RecordDialog getEngine={getEngine} stopPlayback={pausePlayback} />,
  },
};
