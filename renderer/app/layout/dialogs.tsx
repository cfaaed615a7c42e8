import { useStore } from "zustand";
import { ExportGpDialog, ExportProgressDialog, PdfExportDialog } from "../../dialogs/export/index.ts";
import { ConfirmDialog, UnsavedChangesDialog } from "../../dialogs/frame/index.ts";
import { documentViewStore, scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import {
  cancelAudioExport,
  cancelUnsaved,
  closePrintDialog,
  discardUnsaved,
  exportToPdf,
  printOnPaper,
  saveUnsaved,
  writeGp,
} from "../documents/index.ts";
import { scoreViewTracks } from "../shown-tracks.ts";
import { MissingDialog } from "../stand-ins.tsx";
import { deleteAskedTrack } from "../tracks.ts";
import { windowStore } from "../window-store.ts";

/** The open dialog, and the questions that may stand over it. */
export function Dialogs() {
  const dialog = useStore(windowStore, (state) => state.dialog);
  return (
    <>
      {dialog === "pdf" && <PrintDialog />}
      {dialog !== null && dialog !== "pdf" && <MissingDialog id={dialog} />}
      <ExportDialogs />
      <DeleteTrackQuestion />
      <UnsavedChangesQuestion />
    </>
  );
}

function PrintDialog() {
  const { isPrinting, printError } = useStore(windowStore);
  const preferences = useStore(uiSettingsStore, (state) => state.pdfPreferences);
  const { model, selection } = useStore(scoreStore);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const visible = scoreViewTracks(model, scoreViewMode, selection.focus.trackIndex);
  const tracks = visible.length === model.tracks.length ? "all" : [...visible];
  return (
    <PdfExportDialog
      initial={{ ...preferences, tracks }}
      visibleTrackIndexes={visible}
      isBusy={isPrinting}
      error={printError}
      onExport={exportToPdf}
      onPrint={printOnPaper}
      onClose={closePrintDialog}
    />
  );
}

function ExportDialogs() {
  const { t } = useT();
  const { exportLosses, exportProgress } = useStore(windowStore);
  const title = useStore(scoreStore, (state) => state.model.title);
  return (
    <>
      {exportLosses && (
        <ExportGpDialog
          warnings={exportLosses}
          onConfirm={writeGp}
          onClose={() => windowStore.setState({ exportLosses: null })}
        />
      )}
      {exportProgress !== null && (
        <ExportProgressDialog
          documentName={title || t("song.untitled")}
          ratio={exportProgress}
          onCancel={cancelAudioExport}
        />
      )}
    </>
  );
}

function DeleteTrackQuestion() {
  const { t } = useT();
  const question = useStore(windowStore, (state) => state.trackToDelete);
  return (
    question && (
      <ConfirmDialog
        title={t("app.confirm.deleteTrack.title")}
        message={t("app.confirm.deleteTrack.message", { name: question.name })}
        confirmLabel={t("common.delete")}
        danger
        onConfirm={deleteAskedTrack}
        onCancel={() => windowStore.setState({ trackToDelete: null })}
      />
    )
  );
}

function UnsavedChangesQuestion() {
  const { t } = useT();
  const isAsked = useStore(windowStore, (state) => state.unsaved !== null);
  const title = useStore(scoreStore, (state) => state.model.title);
  return (
    isAsked && (
      <UnsavedChangesDialog
        documentName={title || t("song.untitled")}
        onSave={saveUnsaved}
        onDiscard={discardUnsaved}
        onCancel={cancelUnsaved}
      />
    )
  );
}
