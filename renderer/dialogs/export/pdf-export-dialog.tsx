/*
 * Collects the page settings for a PDF or a printout and starts the job that the pressed button
 * stands for. The settings begin as a copy of the stored preferences and live in the dialog until
 * a job starts, which stores them. Song and visible tracks, by contrast, are read from the editor
 * when the job begins. Success closes the dialog, a cancelled job leaves it as it is, and a
 * failure puts a message under the settings.
 */
import { useState } from "react";
import type { PdfPreferences } from "../../contracts/index.ts";
import { SegmentedControl, Slider, ToggleSwitch } from "../../controls/index.ts";
import { scoreStore, shownTracks } from "../../editing/index.ts";
import { detailOf, useT } from "../../i18n/index.ts";
import { MAX_PDF_SCALE, MIN_PDF_SCALE, pdfPreferencesOf, uiSettingsStore } from "../../settings/index.ts";
import { closeDialog, DialogShell, dialogStore, Setting, useBusy } from "../frame/index.ts";
import { exportToPdf, type PrintJob, printOnPaper } from "./print-jobs.ts";

/** How the score goes onto paper, and then either into a PDF file or to the printer. */
export function PdfExportDialog() {
  const { t } = useT();
  // Read once, without subscribing: later changes to the stored preferences don't touch an open
  // dialog.
  const [choice, setChoice] = useState(uiSettingsStore.getState().pdfPreferences);
  // Kept apart from `choice`, so it isn't stored but worked out each time the dialog opens: with 2
  // of 3 tracks shown it starts at "visible".
  const [tracks, setTracks] = useState(isEveryTrackShown() ? "all" : "visible");
  const [isBusy, runBusy] = useBusy();
  const [error, setError] = useState<string | null>(null);
  // Spreads over the choice of this render, so fields that change together belong in one call; a
  // second call would undo the first.
  const change = (changes: Partial<PdfPreferences>) => setChoice({ ...choice, ...changes });
  // Rounding hides floating-point remainders: 1.1 * 100 is 110.00000000000001 and shows as 110%.
  const percent = `${Math.round(choice.scale * 100)}%`;

  /** The dialog closes when the job is done; else it shows what went wrong. */
  const run = (job: PrintJob) => () =>
    runBusy(async () => {
      // Remembered before the wait, to tell later whether this dialog is still the open one.
      const { open } = dialogStore.getState();
      // Stored before the job runs, so the settings last even when it fails or is cancelled.
      uiSettingsStore.setPdfPreferences(pdfPreferencesOf(choice));
      // Takes away the message of an earlier attempt while the new one runs.
      setError(null);
      try {
        // False means cancelled: the dialog stays, without an error, for another try. Changing a
        // setting meanwhile doesn't affect this job, which holds the choice from when its button
        // was pressed.
        const isDone = await job.run(scoreStore.getState().model, {
          ...choice,
          tracks: tracks === "all" ? tracks : [...shownTracks()],
        });
        // A file that the system opened meanwhile has closed the dialog, and another one may stand there now.
        if (isDone && dialogStore.getState().open === open) closeDialog();
      } catch (error) {
        console.error(job.log, error);
        // Translated here and kept as plain text, so the message doesn't follow a later change of
        // language.
        setError(t(job.errorKey, { detail: detailOf(error) }));
      }
    });
  /** While a job runs, the dialog stays: there is nothing else to tell how it goes. */
  const close = () => {
    // Disabling the Cancel button isn't enough, as Escape and a press on the backdrop come here as
    // well.
    if (!isBusy) closeDialog();
  };

  // The status element stays in the page and only its text comes and goes, which lets screen
  // readers announce it. Without `onSubmit` there is no form: Enter exports because the export
  // button has the focus at first.
  return (
    <DialogShell
      title={t("dialog.pdf.title")}
      helpTopic="pdf"
      width={480}
      onClose={close}
      footer={
        <>
          <span role="status" className="hint spacer">
            {isBusy && t("dialog.pdf.generating")}
          </span>
          <button type="button" className="btn" disabled={isBusy} onClick={close}>
            {t("common.cancel")}
          </button>
          <button type="button" className="btn" disabled={isBusy} onClick={run(printOnPaper)}>
            {t("dialog.pdf.print")}
          </button>
          <button
            type="button"
            className="btn-primary"
            // biome-ignore lint/a11y/noAutofocus: Enter gives the natural answer
            autoFocus
            disabled={isBusy}
            onClick={run(exportToPdf)}
          >
            {t("dialog.pdf.export")}
          </button>
        </>
      }
    >
      <Setting label={t("dialog.pdf.paper")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.paperA11y")}
          options={[
            { value: "a4", label: "A4" },
            { value: "letter", label: "Letter" },
          ]}
          value={choice.paper}
          onChange={(paper) => change({ paper })}
        />
      </Setting>
      <Setting label={t("dialog.pdf.orientation")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.orientationA11y")}
          options={[
            { value: false, label: t("dialog.pdf.orientation.portrait") },
            { value: true, label: t("dialog.pdf.orientation.landscape") },
          ]}
          value={choice.landscape}
          onChange={(landscape) => change({ landscape })}
        />
      </Setting>
      <Setting label={t("dialog.pdf.scale")}>
        <Slider
          ariaLabel={t("dialog.pdf.scale")}
          min={MIN_PDF_SCALE}
          max={MAX_PDF_SCALE}
          step={0.05}
          value={choice.scale}
          readout={percent}
          valueText={percent}
          onChange={(scale) => change({ scale })}
        />
      </Setting>
      <Setting label={t("dialog.pdf.tracks")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.tracks")}
          options={[
            { value: "all", label: t("dialog.pdf.tracks.all") },
            { value: "visible", label: t("dialog.pdf.tracks.visible") },
          ]}
          value={tracks}
          onChange={setTracks}
        />
      </Setting>
      <Setting label={t("dialog.pdf.header")}>
        <ToggleSwitch
          label={t("dialog.pdf.headerToggle")}
          checked={choice.includeHeader}
          onChange={(includeHeader) => change({ includeHeader })}
        />
      </Setting>
      <Setting label={t("dialog.pdf.pageNumbers")}>
        <ToggleSwitch
          label={t("dialog.pdf.pageNumbersToggle")}
          checked={choice.includePageNumbers}
          onChange={(includePageNumbers) => change({ includePageNumbers })}
        />
      </Setting>
      {error !== null && (
        <p className="dialog-error" role="alert">
          {error}
        </p>
      )}
    </DialogShell>
  );
}

/**
 * Compares counts only, so a song without tracks counts as fully shown.
 */
const isEveryTrackShown = (): boolean => shownTracks().length === scoreStore.getState().model.tracks.length;
