/*
 * Draws the dialogs and questions of the window from store state; the ones written here keep no
 * open flag of their own. The open dialog is the entry of DIALOGS that dialogStore names, while
 * each question watches a field of windowStore or audioInputStore. A question therefore stays
 * until its handlers, or other code, put that field back to null or false, and it can stand while
 * a dialog from dialogStore is open.
 */
import { type ComponentType, lazy, Suspense } from "react";
import { useStore } from "zustand";
import { ApprovalQuestion } from "../../ai-clients/index.ts";
import { audioInputStore } from "../../audio-input/index.ts";
import { ConfirmDialog, dialogStore, UnsavedChangesDialog } from "../../dialogs/frame/index.ts";
import { scoreStore } from "../../editing/index.ts";
import { useT } from "../../i18n/index.ts";
import { DIALOGS } from "../dialogs.tsx";
import {
  cancelAudioExport,
  cancelUnsaved,
  discardUnsaved,
  keepNewerWorkForLater,
  restoreNewerWork,
  saveUnsaved,
} from "../documents/index.ts";
import { windowStore } from "../window-store.ts";

/**
 * React's lazy wants a module with a default export, so the named one is wrapped. The import
 * starts when this dialog is first drawn.
 */
const ExportProgressDialog = lazy(async () => ({
  default: (await import("../../dialogs/export/index.ts")).ExportProgressDialog,
}));

/** The open dialog, and what may stand over it. */
export const Dialogs = () => (
  <Suspense fallback={null}>
    <OpenDialog />
    <AudioExportProgress />
    <UnsavedChangesQuestion />
    <NewerWorkQuestion />
    <FeedbackQuestion />
    <ApprovalQuestion />
  </Suspense>
);

function OpenDialog() {
  const open = useStore(dialogStore, (state) => state.open);
  if (!open) return null;
  // Which properties belong to which dialog is checked where it is opened.
  const Dialog = DIALOGS[open.id].Dialog as ComponentType<typeof open.props>;
  return <Dialog {...open.props} />;
}

function AudioExportProgress() {
  const { t } = useT();
  // Compared with null and not tested for truth below, because a ratio of 0 must still show the
  // dialog.
  const ratio = useStore(windowStore, (state) => state.exportProgress);
  const title = useStore(scoreStore, (state) => state.model.title);
  return (
    ratio !== null && (
      <ExportProgressDialog
        documentName={title || t("song.untitled")}
        ratio={ratio}
        onCancel={cancelAudioExport}
      />
    )
  );
}

function UnsavedChangesQuestion() {
  const { t } = useT();
  // The selector gives a boolean, so replacing one pending value of `unsaved` by another does not
  // draw the question anew.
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

function NewerWorkQuestion() {
  const { t, format } = useT();
  const newerWork = useStore(windowStore, (state) => state.newerWork);
  if (!newerWork) return null;
  const time = format.date(new Date(newerWork.savedAt), { dateStyle: "medium", timeStyle: "short" });
  return (
    <ConfirmDialog
      title={t("welcome.recovery.title")}
      message={t("welcome.recovery.summary", { count: 1, time })}
      confirmLabel={t("welcome.recovery.restore")}
      cancelLabel={t("welcome.recovery.dismiss")}
      onConfirm={restoreNewerWork}
      onCancel={keepNewerWorkForLater}
    />
  );
}

/** Before a microphone is heard through the loudspeakers that it stands beside. */
function FeedbackQuestion() {
  const { t } = useT();
  const isAsked = useStore(audioInputStore, (state) => state.isLiveConfirmPending);
  return (
    isAsked && (
      <ConfirmDialog
        title={t("pedal.live.howlingTitle")}
        message={t("pedal.live.howlingMessage")}
        confirmLabel={t("pedal.live.howlingConfirm")}
        onConfirm={audioInputStore.confirmLive}
        onCancel={audioInputStore.cancelLiveConfirm}
      />
    )
  );
}
