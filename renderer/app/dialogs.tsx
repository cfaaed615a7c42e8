/*
 * Draws everything that stands over the window: the dialog held in `dialogStore`, then the
 * progress and the questions that may cover it. The questions defined here each watch their own
 * field of a store and draw nothing while it is empty. An answer goes out as a command and hides
 * nothing itself, so a question stays until its field changes. The code of the dialogs arrives
 * through lazy imports, which is why all of them sit under one `Suspense` that shows nothing while
 * it waits.
 */
import { type ComponentType, lazy, Suspense, useDeferredValue } from "react";
import { useStore } from "zustand";
import { ApprovalQuestion } from "../ai-clients/index.ts";
import { audioInputStore } from "../audio-input/index.ts";
import { ConfirmDialog, DialogShell, UnsavedChangesDialog } from "../controls/index.ts";
import { scoreStore } from "../editing/index.ts";
import {
  cancelAudioExport,
  cancelUnsaved,
  closeWindow,
  discardRecoveries,
  discardUnsaved,
  keepEarlierWorkForLater,
  keepRecoveries,
  restoreEarlierWork,
  saveUnsaved,
  stayOpen,
} from "../files/index.ts";
import { getEngine } from "../sound/index.ts";
import { type DialogProps, dialogStore, useT, windowStore } from "../state/index.ts";

/** The open dialog, and what may stand over it. */
export const Dialogs = () => (
  <Suspense fallback={null}>
    <OpenDialog />
    <AudioExportProgress />
    <ClosingQuestion />
    <UnsavedChangesQuestion />
    <EarlierWorkQuestion />
    <DiscardQuestion />
    <FeedbackQuestion />
    <ApprovalQuestion />
  </Suspense>
);

/**
 * `prepared` is only a gate; what gets drawn is always the current `open`. From an empty place the
 * first pass has `open` set and `prepared` still null, so it draws nothing, and the deferred pass
 * then loads the dialog in the background.
 */
function OpenDialog() {
  const open = useStore(dialogStore, (state) => state.open);
  // React holds back for a third of a second what follows an empty place. Prepared aside, a dialog appears once it is loaded.
  const prepared = useDeferredValue(open);
  // A null `open` closes the dialog at once, without waiting for the deferred value to follow.
  // When one dialog replaces another, `prepared` still holds the former one, so the new one passes
  // straight away.
  if (!open || !prepared) return null;
  // Which properties belong to which dialog is checked where it is opened.
  const Dialog = DIALOGS[open.id] as ComponentType<typeof open.props>;
  return <Dialog {...open.props} />;
}

/**
 * These are functions, so nothing is fetched while the module starts. Dialogs that name the same
 * room share its import: `bend` and `whammy` load curves.tsx once between them.
 */
const input = () => import("../audio-input/dialogs.ts");
const about = () => import("../dialogs/about.tsx");
const curves = () => import("../dialogs/curves.tsx");
const exports = () => import("../dialogs/export.tsx");
const settings = () => import("../dialogs/settings.tsx");
const song = () => import("../dialogs/song.tsx");
const tracks = () => import("../dialogs/tracks.tsx");

/** What draws each dialog. It reads the stores, applies its commands itself and ends with `closeDialog`. */
const DIALOGS: { readonly [Id in keyof DialogProps]: ComponentType<DialogProps[Id]> } = {
  bend: from(curves, (room) => room.BendEditorDialog),
  whammy: from(curves, (room) => room.WhammyEditorDialog),
  tuplet: from(song, (room) => room.TupletDialog),
  section: from(song, (room) => room.SectionDialog),
  timeKey: from(song, (room) => room.TimeKeySignatureDialog),
  tuning: from(tracks, (room) => room.TuningDialog),
  trackProps: from(tracks, (room) => room.TrackPropertiesDialog),
  deleteTrack: from(tracks, (room) => room.DeleteTrackDialog),
  pdf: from(exports, (room) => room.PdfExportDialog),
  exportGp: from(exports, (room) => room.ExportGpDialog),
  about: from(about, (room) => room.AboutDialog),
  settings: from(settings, (room) => room.SettingsDialog),
  licenses: from(about, (room) => room.LicensesDialog),
  // The arrow functions matter here: the three components are constants declared further down, and
  // reading them while the table is being built would throw. By the time a dialog is drawn they
  // exist. `getEngine` is handed over uncalled, so drawing the wrapper asks for no engine.
  calibration: () => <CalibrationDialog getEngine={getEngine} />,
  tuner: () => <TunerDialog getEngine={getEngine} />,
  record: () => <RecordDialog getEngine={getEngine} stopPlayback={pausePlayback} />,
};

/** What draws a dialog, loaded when it is opened. */
function from<Room, Props>(load: () => Promise<Room>, choose: (room: Room) => ComponentType<Props>) {
  // `lazy` wants a module with a default export, so the chosen named component is wrapped as one.
  // Call `from` at module level only: within a render it would give a new component type each
  // time, and the dialog would lose its state. React keeps the outcome of the first load, a failed
  // one included.
  return lazy(async () => ({ default: choose(await load()) }));
}

const CalibrationDialog = from(input, (room) => room.CalibrationDialog);
const TunerDialog = from(input, (room) => room.TunerDialog);
const RecordDialog = from(input, (room) => room.RecordDialog);

/**
 * Looks the port up at each call, so one that was set after the dialog opened is still found.
 * Without a port it does nothing.
 */
const pausePlayback = () => windowStore.getState().sequencePort?.pause();

/*
 * What may stand over the open dialog.
 */

const ExportProgressDialog = from(exports, (room) => room.ExportProgressDialog);

function AudioExportProgress() {
  const { t } = useT();
  // The button only asks for the end. The progress stays in sight until `audioExport` is emptied.
  const audioExport = useStore(windowStore, (state) => state.audioExport);
  return (
    audioExport && (
      <ExportProgressDialog
        documentName={audioExport.title || t("song.untitled")}
        ratio={audioExport.progress}
        onCancel={cancelAudioExport}
      />
    )
  );
}

/** Over an export that the window waits for before it closes. */
function ClosingQuestion() {
  // Putting the shell away counts as staying, just like the focused button. Only the danger button
  // closes the window.
  const { t } = useT();
  const isClosing = useStore(windowStore, (state) => state.isClosing);
  return (
    isClosing && (
      <DialogShell
        title={t("app.confirm.exporting.title")}
        onClose={stayOpen}
        footer={
          <>
            <button type="button" className="btn-danger" onClick={closeWindow}>
              {t("app.confirm.exporting.close")}
            </button>
            <span className="spacer" />
            {/* biome-ignore lint/a11y/noAutofocus: Enter must not cut the file off */}
            <button type="button" className="btn" autoFocus onClick={stayOpen}>
              {t("common.cancel")}
            </button>
          </>
        }
      >
        <p>{t("app.confirm.exporting.message")}</p>
      </DialogShell>
    )
  );
}

function UnsavedChangesQuestion() {
  const { t } = useT();
  // Selects a boolean, not the prompt, so a waiting question that gives way to another doesn't
  // draw this again.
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

/** Appears once the disk has answered, when the user may long be playing the song. */
function EarlierWorkQuestion() {
  // The hooks stand before the early return because React needs them in the same order on every
  // draw.
  const { t } = useT();
  const formatTime = useTimeFormat();
  const earlierWork = useStore(windowStore, (state) => state.earlierWork);
  if (!earlierWork) return null;
  // `otherTitle` has three cases: null leaves the line out, an empty string shows the untitled
  // name, and other text is shown as it is. That is why it is compared with null below, not tested
  // for being empty.
  const { recovery, otherTitle, fileSavedAt } = earlierWork;
  return (
    <ConfirmDialog
      title={t("welcome.recovery.title")}
      width={440}
      message={t("welcome.recovery.summary", { count: 1, time: formatTime(recovery.savedAt) })}
      confirmLabel={t("welcome.recovery.restore")}
      cancelLabel={t("welcome.recovery.dismiss")}
      isSudden
      onConfirm={restoreEarlierWork}
      onCancel={keepEarlierWorkForLater}
    >
      {otherTitle !== null && (
        <p>
          <b>
            <bdi>{otherTitle || t("song.untitled")}</bdi>
          </b>
        </p>
      )}
      {fileSavedAt && (
        <p className="hint">{t("welcome.recovery.changedFile", { time: formatTime(fileSavedAt) })}</p>
      )}
    </ConfirmDialog>
  );
}

/** Before all that crashes left behind is deleted. */
function DiscardQuestion() {
  const { t } = useT();
  const formatTime = useTimeFormat();
  // Null hides the question. An empty list would still show it, with no rows, because an empty
  // array counts as true.
  const doomedWork = useStore(windowStore, (state) => state.doomedWork);
  return (
    doomedWork && (
      <ConfirmDialog
        title={t("welcome.recovery.discardTitle")}
        width={440}
        message={t("welcome.recovery.discardMessage")}
        confirmLabel={t("welcome.recovery.discard")}
        danger
        onConfirm={discardRecoveries}
        onCancel={keepRecoveries}
      >
        <ul className="diff">
          {doomedWork.map(({ key, title, savedAt }) => (
            <li key={key}>
              <b>
                <bdi>{title || t("song.untitled")}</bdi>
              </b>
              <span>{formatTime(savedAt)}</span>
            </li>
          ))}
        </ul>
      </ConfirmDialog>
    )
  );
}

/**
 * Calls `useT`, so it must itself be called at the top of a component. The function it returns is
 * no hook and may be used in loops and after early returns.
 */
const useTimeFormat = () => {
  const { format } = useT();
  return (time: string) => format.date(new Date(time), { dateStyle: "medium", timeStyle: "short" });
};

/** Before a microphone is heard through the loudspeakers that it stands beside. */
function FeedbackQuestion() {
  const { t } = useT();
  // The two answers are passed on as bare functions of the store, so they must not depend on
  // `this`.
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
