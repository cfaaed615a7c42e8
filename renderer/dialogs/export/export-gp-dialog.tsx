/*
 * Lists what a .gp export would lose, with totals over all warnings, and leaves the decision to
 * the user. Confirming hands control to the caller; cancelling just closes the dialog.
 */
import type { ConversionWarning } from "@quavrelle/model";
import { translateWarning, useT } from "../../i18n/index.ts";
import { ConfirmDialog, closeDialog } from "../frame/index.ts";

interface ExportGpDialogProps {
  /** What the file can't hold; at least one. */
  warnings: readonly ConversionWarning[];
  /**
   * Runs after the dialog has closed, and not at all on cancel.
   */
  onConfirm: () => void;
}

/** Asks whether to export a .gp file that will lack something. */
export function ExportGpDialog({ warnings, onConfirm }: ExportGpDialogProps) {
  const translator = useT();
  const { t } = translator;
  // Kinds and occurrences differ: two warnings with counts 3 and 1 are 2 kinds and 4 in total.
  const total = warnings.reduce((sum, { count }) => sum + count, 0);

  const describe = (loss: ConversionWarning) => {
    const warning = translateWarning(translator, loss);
    // A loss that occurs once needs no number after its text.
    if (loss.count <= 1) return warning;
    return t("dialog.exportGp.lossItem", {
      warning,
      occurrences: t("dialog.exportGp.occurrences", { count: loss.count }),
    });
  };

  const confirm = () => {
    // Closing comes first, so that a dialog opened by `onConfirm` isn't the one that gets closed.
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
