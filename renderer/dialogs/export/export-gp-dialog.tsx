import type { MessageKey } from "@quavrelle/i18n";
import type { ConversionWarning } from "@quavrelle/model";
import { useT } from "../../i18n/index.ts";
import { DialogShell } from "../frame/index.ts";

interface ExportGpDialogProps {
  /** What the file can't hold; at least one. */
  warnings: readonly ConversionWarning[];
  onConfirm: () => void;
  onClose: () => void;
}

/** Asks whether to export a .gp file that will lack something. */
export function ExportGpDialog({ warnings, onConfirm, onClose }: ExportGpDialogProps) {
  const { t } = useT();
  const total = warnings.reduce((sum, { count }) => sum + count, 0);

  const describe = ({ code, params, count }: ConversionWarning) => {
    const warning = t(`warning.${code}` as MessageKey, params);
    if (count <= 1) return warning;
    return t("dialog.exportGp.lossItem", {
      warning,
      occurrences: t("dialog.exportGp.occurrences", { count }),
    });
  };

  return (
    <DialogShell
      title={t("dialog.exportGp.title")}
      width={460}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="btn" onClick={onClose}>
            {t("common.cancel")}
          </button>
          {/* biome-ignore lint/a11y/noAutofocus: Enter gives the answer asked for */}
          <button type="button" className="btn-primary" autoFocus onClick={onConfirm}>
            {t("dialog.exportGp.confirm")}
          </button>
        </>
      }
    >
      <p>
        {t("dialog.exportGp.body", {
          kinds: t("dialog.exportGp.kindCount", { count: warnings.length }),
          total: t("dialog.exportGp.totalCount", { count: total }),
        })}
      </p>
      <ul>
        {warnings.map((warning) => (
          <li key={warning.code}>{describe(warning)}</li>
        ))}
      </ul>
    </DialogShell>
  );
}
