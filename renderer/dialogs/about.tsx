/*
 * Two read-only dialogs, one about the program and one about the licences of the works it
 * contains. Both take their texts from the translator, draw them in the shared dialog shell and
 * hand closing to the same function, so neither keeps state of its own. The licence list is drawn
 * from a constant table, and a further work needs only a row there and its messages.
 */
import { APP_VERSION, PRODUCT_NAME } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { CloseButton, DialogShell } from "../controls/index.ts";
import { closeDialog, useT } from "../state/index.ts";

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

interface LicensedWork {
  /**
   * Also serves as the React key of the list row, so two works can't share one.
   */
  readonly name: MessageKey;
  /** The name of a licence stands as it is in every language. */
  readonly license: { readonly literal: string } | MessageKey;
  readonly use: MessageKey;
}

/**
 * The first row's licence is an object, so its literal is printed untouched in every language. The
 * second row's is a plain string, which the dialog takes for a message key and translates.
 */
const WORKS: readonly LicensedWork[] = [
  {
    name: "dialog.licenses.bravura",
    license: { literal: "SIL Open Font License 1.1" },
    use: "dialog.licenses.bravuraUse",
  },
  {
    name: "dialog.licenses.uipacks",
    license: "dialog.licenses.uipacksLicense",
    use: "dialog.licenses.uipacksUse",
  },
];

/** Lists what the program holds of others, and their terms. */
export function LicensesDialog() {
  const { t } = useT();
  return (
    <DialogShell
      title={t("dialog.licenses.title")}
      width={520}
      onClose={closeDialog}
      footer={<CloseButton autoFocus />}
    >
      <ul className="licenses">
        {WORKS.map(({ name, license, use }) => (
          <li key={name}>
            <b>{t(name)}</b>
            <span>{typeof license === "string" ? t(license) : license.literal}</span>
            <p className="hint">{t(use)}</p>
          </li>
        ))}
      </ul>
      <p className="hint">{t("dialog.licenses.note")}</p>
    </DialogShell>
  );
}
