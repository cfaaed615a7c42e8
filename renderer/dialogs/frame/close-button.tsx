import { useT } from "../../i18n/index.ts";
import { closeDialog } from "./dialog-store.ts";

/** The footer of a dialog that leaves nothing to decide. */
export function CloseButton({ autoFocus = false }: { autoFocus?: boolean }) {
  const { t } = useT();
  return (
    // biome-ignore lint/a11y/noAutofocus: the caller knows whether there is anything else to do
    <button type="button" className="btn" autoFocus={autoFocus} onClick={closeDialog}>
      {t("common.close")}
    </button>
  );
}
