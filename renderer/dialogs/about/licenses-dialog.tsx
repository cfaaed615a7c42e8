/*
 * Lists the works of others and their licences in a dialog, one row for each entry of a constant
 * table. Names and uses are message keys and go through the translator; a licence does so only
 * when it is a plain string.
 */
import type { MessageKey } from "@quavrelle/i18n";
import { useT } from "../../i18n/index.ts";
import { CloseButton, closeDialog, DialogShell } from "../frame/index.ts";

interface LicensedWork {
  readonly name: MessageKey;
  /** The name of a licence stands as it is in every language. */
  readonly license: { readonly literal: string } | MessageKey;
  readonly use: MessageKey;
}

/**
 * Drawn in this order. Wrap a licence's proper name in an object with "literal": a bare string
 * would be looked up as a message key.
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
