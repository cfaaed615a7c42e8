import { getIpcClient, type PdfPreferences, type PdfRequest } from "@quavrelle/bridge";
import { printedStaffHeight } from "@quavrelle/engrave";
import type { MessageKey } from "@quavrelle/i18n";
import { type ConversionWarning, clamp, type SongModel } from "@quavrelle/model";
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import {
  ConfirmDialog,
  DialogShell,
  SegmentedControl,
  Setting,
  Slider,
  ToggleSwitch,
  useBusy,
} from "../controls/index.ts";
import { scoreStore, shownTracks } from "../editing/index.ts";
import { safeBaseName, whileExporting } from "../files/index.ts";
import {
  clearError,
  closeDialog,
  detailOf,
  dialogStore,
  MAX_PDF_SCALE,
  MIN_PDF_SCALE,
  PAPERS,
  pdfPreferencesOf,
  translateWarning,
  uiSettingsStore,
  useT,
} from "../state/index.ts";

/** How the score goes onto paper, and then either into a PDF file or to the printer. */
export function PdfExportDialog() {
  const { t } = useT();
  const [choice, setChoice] = useState(uiSettingsStore.getState().pdfPreferences);
  const [tracks, setTracks] = useState(isEveryTrackShown() ? "all" : "visible");
  const [isBusy, runBusy] = useBusy();
  const [error, setError] = useState<string | null>(null);
  const change = (changes: Partial<PdfPreferences>) => setChoice({ ...choice, ...changes });
  usePreparedPdf(choice, tracks, isBusy || error !== null);
  const percent = `${Math.round(choice.scale * 100)}%`;

  /** The dialog closes when the job is done; else it shows what went wrong. */
  const run = (job: PrintJob) =>
    runBusy(async () => {
      const { open } = dialogStore.getState();
      uiSettingsStore.setPdfPreferences(pdfPreferencesOf(choice));
      setError(null);
      clearError();
      try {
        const isDone = await job.run(requestFor(scoreStore.getState().model, choice, tracks));
        // A file that the system opened meanwhile has closed the dialog, and another one may stand there now.
        if (isDone && dialogStore.getState().open === open) closeDialog();
      } catch (error) {
        console.error(job.log, error);
        setError(t(job.errorKey, { detail: detailOf(error) }));
      }
    });
  /** While a job runs, the dialog stays: there is nothing else to tell how it goes. */
  const close = () => {
    if (!isBusy) closeDialog();
  };

  return (
    <DialogShell
      title={t("dialog.pdf.title")}
      helpTopic="pdf"
      width={480}
      onClose={close}
      onSubmit={() => {
        if (!isBusy) void run(exportToPdf);
      }}
      footer={
        <>
          <span role="status" className="hint spacer">
            {isBusy && t("dialog.pdf.generating")}
          </span>
          <button type="button" className="btn" disabled={isBusy} onClick={close}>
            {t("common.cancel")}
          </button>
          <button type="button" className="btn" disabled={isBusy} onClick={() => run(printOnPaper)}>
            {t("dialog.pdf.print")}
          </button>
          <button
            type="submit"
            className="btn-primary"
            // biome-ignore lint/a11y/noAutofocus: Enter gives the natural answer
            autoFocus
            disabled={isBusy}
          >
            {t("dialog.pdf.export")}
          </button>
        </>
      }
    >
      <Setting label={t("dialog.pdf.paper")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.paperA11y")}
          options={PAPERS}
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
      <SmallStavesHint choice={choice} tracks={tracks} />
      {error !== null && (
        <p className="dialog-error" role="alert">
          {error}
        </p>
      )}
    </DialogShell>
  );
}

/** So long after the last change, in milliseconds, the user seems to have chosen. */
const SETTLED = 200;

/** Has the PDF made while the user still looks at the dialog: on a slow computer it takes seconds. */
function usePreparedPdf(choice: PdfPreferences, tracks: string, isHeld: boolean) {
  const model = useStore(scoreStore, (state) => state.model);
  // A plain browser makes no PDFs.
  const pdf = globalThis.quavrelle?.pdf;
  // Most users take what the dialog opens with.
  const delay = useRef(0);
  useEffect(() => {
    if (isHeld) return;
    const timer = setTimeout(() => pdf?.prepare(requestFor(model, choice, tracks)), delay.current);
    delay.current = SETTLED;
    return () => clearTimeout(timer);
  }, [pdf, model, choice, tracks, isHeld]);
  useEffect(() => () => pdf?.prepare(null), [pdf]);
}

/** Under so many millimetres nobody reads a staff from a music stand. */
const READABLE_STAFF = 3;

/** The first bars tell how high the staves get: it is the number of tracks that counts. */
const OPENING_BARS = 16;

/** Says so when the staves get very small on the chosen paper, and what makes them larger. */
function SmallStavesHint({ choice, tracks }: { choice: PdfPreferences; tracks: string }) {
  const { t, format } = useT();
  const model = useStore(scoreStore, (state) => state.model);
  const [measured, setMeasured] = useState<{ height: number | null; landscape: boolean } | null>(null);
  // To measure takes as long as to open the dialog, which comes first. So does a drag on the scale.
  useEffect(() => {
    const measure = () => {
      const shown = tracks === "all" ? tracks : [...shownTracks()];
      const height = printedStaffHeight(openingOf(model), { ...choice, tracks: shown });
      setMeasured({ height, landscape: choice.landscape });
    };
    const timer = setTimeout(measure, SETTLED);
    return () => clearTimeout(timer);
  }, [model, choice, tracks]);
  const height = measured?.height ?? READABLE_STAFF;
  if (height >= READABLE_STAFF) return null;
  const key = measured?.landscape ? "dialog.pdf.smallOnLandscape" : "dialog.pdf.small";
  const millimetres = format.number(height, { maximumFractionDigits: 1 });
  return (
    <p className="hint" role="status">
      {t(key, { millimetres })}
    </p>
  );
}

const openingOf = (song: SongModel): SongModel => ({
  ...song,
  masterBars: song.masterBars.slice(0, OPENING_BARS),
  tracks: song.tracks.map((track) => ({ ...track, bars: track.bars.slice(0, OPENING_BARS) })),
});

const isEveryTrackShown = (): boolean => shownTracks().length === scoreStore.getState().model.tracks.length;

/** A way for the score to leave the program on pages. */
interface PrintJob {
  /** False when the user cancelled. */
  readonly run: (request: PdfRequest) => Promise<boolean>;
  readonly log: string;
  readonly errorKey: MessageKey;
}

/** Writes the song as a PDF where the user chooses. */
const exportToPdf: PrintJob = {
  run: async (request) => {
    const { path, pageCount } = await whileExporting(getIpcClient().pdf.export(request));
    if (path !== null) console.info(`[pdf] exported to ${path} (${pageCount} pages)`);
    return path !== null;
  },
  log: "[pdf] export failed:",
  errorKey: "app.error.pdfExportFailed",
};

/** Prints the song through the system's own dialog. */
const printOnPaper: PrintJob = {
  run: async (request) => !(await getIpcClient().pdf.print(request)).canceled,
  log: "[pdf] print failed:",
  errorKey: "app.error.printFailed",
};

const requestFor = (song: SongModel, choice: PdfPreferences, tracks: string): PdfRequest => ({
  modelJson: JSON.stringify(song),
  options: { ...choice, tracks: tracks === "all" ? tracks : [...shownTracks()] },
  defaultBaseName: safeBaseName(song.title),
});

interface ExportGpDialogProps {
  /** What the file can't hold; at least one. */
  warnings: readonly ConversionWarning[];
  onConfirm: () => void;
}

/** Asks whether to export a .gp file that will lack something. */
export function ExportGpDialog({ warnings, onConfirm }: ExportGpDialogProps) {
  const translator = useT();
  const { t } = translator;
  const total = warnings.reduce((sum, { count }) => sum + count, 0);

  const describe = (loss: ConversionWarning) => {
    const warning = translateWarning(translator, loss);
    if (loss.count <= 1) return warning;
    return t("dialog.exportGp.lossItem", {
      warning,
      occurrences: t("dialog.exportGp.occurrences", { count: loss.count }),
    });
  };

  const confirm = () => {
    closeDialog();
    onConfirm();
  };
  return (
    <ConfirmDialog
      title={t("dialog.exportGp.title")}
      message={t("dialog.exportGp.body", {
        kinds: t("dialog.exportGp.kindCount", { count: warnings.length }),
        total: t("dialog.exportGp.totalCount", { count: total }),
      })}
      confirmLabel={t("dialog.exportGp.confirm")}
      width={460}
      onConfirm={confirm}
      onCancel={closeDialog}
    >
      <ul className="losses">
        {warnings.map((warning) => (
          <li key={warning.code}>{describe(warning)}</li>
        ))}
      </ul>
    </ConfirmDialog>
  );
}

interface ExportProgressDialogProps {
  documentName: string;
  /** 0 to 1. */
  ratio: number;
  /** The dialog stays until the export has noticed. */
  onCancel: () => void;
}

/** How far an audio export has come. */
export function ExportProgressDialog({ documentName, ratio, onCancel }: ExportProgressDialogProps) {
  const { t } = useT();
  const percent = clamp(Math.round(ratio * 100), 0, 100);
  return (
    <DialogShell
      title={t("dialog.exportAudio.title")}
      width={420}
      onClose={onCancel}
      footer={
        <button type="button" className="btn" onClick={onCancel}>
          {t("common.cancel")}
        </button>
      }
    >
      <p>{t("dialog.exportAudio.body", { name: documentName })}</p>
      <progress max={100} value={percent} aria-label={t("dialog.exportAudio.title")} />
      <p className="num" aria-live="polite">
        {t("dialog.exportAudio.progress", { percent })}
      </p>
    </DialogShell>
  );
}
