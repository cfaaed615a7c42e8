import type { PrintOptions } from "@quavrelle/bridge";
import { type ReactNode, useState } from "react";
import { SegmentedControl, Slider, ToggleSwitch } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { MAX_PDF_SCALE, MIN_PDF_SCALE } from "../../settings/index.ts";
import { DialogShell } from "../frame/index.ts";

interface PdfExportDialogProps {
  /** What the dialog starts from. */
  initial: PrintOptions;
  /** The tracks that "visible" stands for. */
  visibleTrackIndexes: readonly number[];
  isBusy: boolean;
  /** What the last attempt failed with. */
  error: string | null;
  onExport: (options: PrintOptions) => void;
  onPrint: (options: PrintOptions) => void;
  onClose: () => void;
}

/** How the score goes onto paper, and then either into a PDF file or to the printer. */
export function PdfExportDialog({
  initial,
  visibleTrackIndexes,
  isBusy,
  error,
  onExport,
  onPrint,
  onClose,
}: PdfExportDialogProps) {
  const { t } = useT();
  const [choice, setChoice] = useState(initial);
  const change = (changes: Partial<PrintOptions>) => setChoice({ ...choice, ...changes });
  const options = (): PrintOptions => ({
    ...choice,
    tracks: choice.tracks === "all" ? "all" : [...visibleTrackIndexes],
  });
  const percent = `${Math.round(choice.scale * 100)}%`;

  return (
    <DialogShell
      title={t("dialog.pdf.title")}
      helpTopic="pdf"
      width={480}
      onClose={onClose}
      footer={
        <>
          <span role="status" className="hint spacer">
            {isBusy && t("dialog.pdf.generating")}
          </span>
          <button type="button" className="btn" disabled={isBusy} onClick={onClose}>
            {t("common.cancel")}
          </button>
          <button type="button" className="btn" disabled={isBusy} onClick={() => onPrint(options())}>
            {t("dialog.pdf.print")}
          </button>
          <button
            type="button"
            className="btn-primary"
            // biome-ignore lint/a11y/noAutofocus: Enter gives the natural answer
            autoFocus
            disabled={isBusy}
            onClick={() => onExport(options())}
          >
            {t("dialog.pdf.export")}
          </button>
        </>
      }
    >
      <Row label={t("dialog.pdf.paper")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.paperA11y")}
          options={[
            { value: "a4", label: "A4" },
            { value: "letter", label: "Letter" },
          ]}
          value={choice.paper}
          onChange={(paper) => change({ paper })}
        />
      </Row>
      <Row label={t("dialog.pdf.orientation")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.orientationA11y")}
          options={[
            { value: false, label: t("dialog.pdf.orientation.portrait") },
            { value: true, label: t("dialog.pdf.orientation.landscape") },
          ]}
          value={choice.landscape}
          onChange={(landscape) => change({ landscape })}
        />
      </Row>
      <Row label={t("dialog.pdf.scale")}>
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
      </Row>
      <Row label={t("dialog.pdf.tracks")}>
        <SegmentedControl
          ariaLabel={t("dialog.pdf.tracks")}
          options={[
            { value: "all", label: t("dialog.pdf.tracks.all") },
            { value: "visible", label: t("dialog.pdf.tracks.visible") },
          ]}
          value={choice.tracks === "all" ? "all" : "visible"}
          onChange={(tracks) => change({ tracks: tracks === "all" ? "all" : [...visibleTrackIndexes] })}
        />
      </Row>
      <Row label={t("dialog.pdf.header")}>
        <ToggleSwitch
          label={t("dialog.pdf.headerToggle")}
          checked={choice.includeHeader}
          onChange={(includeHeader) => change({ includeHeader })}
        />
      </Row>
      <Row label={t("dialog.pdf.pageNumbers")}>
        <ToggleSwitch
          label={t("dialog.pdf.pageNumbersToggle")}
          checked={choice.includePageNumbers}
          onChange={(includePageNumbers) => change({ includePageNumbers })}
        />
      </Row>
      {error !== null && (
        <p className="dialog-error" role="alert">
          {error}
        </p>
      )}
    </DialogShell>
  );
}

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="setting">
    <b>{label}</b>
    <div>{children}</div>
  </div>
);
