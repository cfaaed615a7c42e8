/*
 * Draws the program's name and version in a dialog that can only be closed. The version is passed
 * to the translator as a parameter, so each language can place it in its own sentence, while the
 * product name is printed untranslated.
 */
import { APP_VERSION, PRODUCT_NAME } from "@quavrelle/bridge";
import { useT } from "../../i18n/index.ts";
import { CloseButton, closeDialog, DialogShell } from "../frame/index.ts";

/** Names the program and its version. */
export function AboutDialog() {
  const { t } = useT();
  return (
    <DialogShell
      title={t("dialog.about.title")}
      width={440}
      onClose={closeDialog}
      footer={<CloseButton autoFocus />}
    >
      <p className="product-name">{PRODUCT_NAME}</p>
      <p className="hint">{t("dialog.about.version", { version: APP_VERSION })}</p>
      <p>{t("dialog.about.body")}</p>
      <p>{t("dialog.about.tagline")}</p>
      <p className="hint">{t("dialog.about.licensesHint")}</p>
    </DialogShell>
  );
}
