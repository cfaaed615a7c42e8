/*
 * Shows the error kept in windowStore as a banner with an alert role, until clearError or other
 * code empties it.
 */
import { useStore } from "zustand";
import { useT } from "../../i18n/index.ts";
import { IconClose, IconError } from "../../icons/index.ts";
import { ToolButton } from "../../panels/index.ts";
import { clearError } from "../errors.ts";
import { windowStore } from "../window-store.ts";

export function ErrorBanner() {
  const { t } = useT();
  const detail = useStore(windowStore, (state) => state.error);
  // Only null hides the banner; the stored text is set into a translated sentence.
  if (detail === null) return null;
  return (
    <div className="banner is-error" role="alert">
      <IconError />
      <span>{t("app.error.banner", { detail })}</span>
      <ToolButton label={t("common.close")} onClick={clearError}>
        <IconClose />
      </ToolButton>
    </div>
  );
}
