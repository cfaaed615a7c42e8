import { useStore } from "zustand";
import { Tooltip } from "../../controls/index.ts";
import { useT } from "../../i18n/index.ts";
import { IconClose, IconError } from "../../icons/index.ts";
import { clearError } from "../errors.ts";
import { windowStore } from "../window-store.ts";

export function ErrorBanner() {
  const { t } = useT();
  const detail = useStore(windowStore, (state) => state.error);
  if (detail === null) return null;
  return (
    <div className="banner is-error" role="alert">
      <IconError />
      <span>{t("app.error.banner", { detail })}</span>
      <Tooltip label={t("common.close")}>
        <button type="button" className="icon-btn" onClick={clearError}>
          <IconClose />
        </button>
      </Tooltip>
    </div>
  );
}
