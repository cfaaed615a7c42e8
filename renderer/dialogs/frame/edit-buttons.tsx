import { useT } from "../../i18n/index.ts";
import { closeDialog } from "./dialog-store.ts";

interface EditButtonsProps {
  /** Without it the dialog is a form, and the button submits it. */
  onApply?: () => void;
  isApplyDisabled?: boolean;
  /** What takes the edited thing away; given where there is one. */
  clear?: { readonly label: string; readonly onClick: () => void } | null | undefined;
}

/** The footer of a dialog that edits something. */
export function EditButtons({ onApply, isApplyDisabled = false, clear }: EditButtonsProps) {
  const { t } = useT();
  return (
    <>
      {clear && (
        <button type="button" className="btn-danger" onClick={clear.onClick}>
          {clear.label}
        </button>
      )}
      <span className="spacer" />
      <button type="button" className="btn" onClick={closeDialog}>
        {t("common.cancel")}
      </button>
      <button
        type={onApply ? "button" : "submit"}
        className="btn-primary"
        disabled={isApplyDisabled}
        onClick={onApply}
      >
        {t("common.apply")}
      </button>
    </>
  );
}
