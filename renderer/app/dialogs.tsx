import { lazy } from "react";
import type { DialogTable } from "../dialogs/frame/index.ts";
import { DeleteTrackDialog } from "../panels/index.ts";
import { missingDialog } from "./stand-ins.tsx";

const curves = () => import("../dialogs/curves/index.ts");
const exports = () => import("../dialogs/export/index.ts");

/** One row for each dialog of the window: whether it edits the song, and what draws it, loaded when it is opened. */
export const DIALOGS: DialogTable = {
  bend: { editsSong: true, Dialog: lazy(async () => ({ default: (await curves()).BendEditorDialog })) },
  whammy: { editsSong: true, Dialog: lazy(async () => ({ default: (await curves()).WhammyEditorDialog })) },
  tuplet: { editsSong: true, Dialog: missingDialog("dialog.tuplet.title") },
  section: { editsSong: true, Dialog: missingDialog("dialog.section.title") },
  timeKey: { editsSong: true, Dialog: missingDialog("dialog.timeKey.title") },
  tuning: { editsSong: true, Dialog: missingDialog("dialog.tuning.title") },
  trackProps: { editsSong: true, Dialog: missingDialog("dialog.trackProps.title") },
  deleteTrack: { editsSong: true, Dialog: DeleteTrackDialog },
  pdf: { editsSong: false, Dialog: lazy(async () => ({ default: (await exports()).PdfExportDialog })) },
  exportGp: { editsSong: false, Dialog: lazy(async () => ({ default: (await exports()).ExportGpDialog })) },
  about: { editsSong: false, Dialog: missingDialog("dialog.about.title") },
  settings: { editsSong: false, Dialog: missingDialog("dialog.settings.title") },
  licenses: { editsSong: false, Dialog: missingDialog("dialog.licenses.title") },
  calibration: { editsSong: false, Dialog: missingDialog("dialog.calibration.title") },
  tuner: { editsSong: false, Dialog: missingDialog("dialog.tuner.title") },
  record: { editsSong: false, Dialog: missingDialog("dialog.record.title") },
};
