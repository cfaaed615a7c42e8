/*
 * Shows the progress of an audio export as a bar and as text, both from one rounded percentage. It
 * keeps no state: the caller renders it anew with each ratio, and every way of closing it only
 * calls `onCancel`.
 */
import { clamp } from "@quavrelle/model";
import { useT } from "../../i18n/index.ts";
import { DialogShell } from "../frame/index.ts";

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
  // Rounding can reach 100 a little early: 0.996 gives 100. A ratio of 1.02 is held at 100 too.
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
