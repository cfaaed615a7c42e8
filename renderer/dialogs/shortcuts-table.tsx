import { formatCombo } from "@quavrelle/bridge";
import type { MessageKey } from "@quavrelle/i18n";
import { Fragment } from "react";
import { KEYMAP, type KeyAction } from "../actions/index.ts";
import { useT } from "../state/index.ts";

/** Lists the keys of the score. */
export function ShortcutsTable() {
  const { t } = useT();
  return (
    <>
      {GROUPS.map(({ titleKey, rows }) => (
        <Fragment key={titleKey}>
          <h3>{t(titleKey)}</h3>
          <dl className="shortcuts">
            {rows.map(({ labelKey, combos }) => (
              <div key={labelKey}>
                <dt>{t(labelKey)}</dt>
                <dd>
                  {combos.map((combo, i) => (
                    <Fragment key={combo}>
                      {i > 0 && " / "}
                      <kbd>{combo}</kbd>
                    </Fragment>
                  ))}
                </dd>
              </div>
            ))}
          </dl>
        </Fragment>
      ))}
      <p className="hint">{t("dialog.shortcuts.note")}</p>
    </>
  );
}

interface ShortcutGroup {
  readonly titleKey: MessageKey;
  readonly rows: readonly { readonly labelKey: MessageKey; readonly combos: readonly string[] }[];
}

const KINDS: readonly KeyAction["kind"][] = ["nav", "command", "app"];

/** The keys that lead through the window, beside those of the score. */
const WINDOW_KEYS = [
  { labelKey: "key.nav.nextPart", combos: ["F6"] },
  { labelKey: "key.nav.backToScore", combos: ["Esc"] },
] as const;

const GROUPS = buildGroups();

/** The keys of the score, a row for each name and the combos that do the same. */
function buildGroups(): readonly ShortcutGroup[] {
  return KINDS.map((kind) => {
    const combos = new Map<MessageKey, string[]>();
    for (const { action, labelKey, combo } of KEYMAP) {
      if (action.kind !== kind) continue;
      combos.set(labelKey, [...(combos.get(labelKey) ?? []), formatCombo(combo)]);
    }
    const rows = [...combos].map(([labelKey, combos]) => ({ labelKey, combos }));
    return {
      titleKey: `dialog.shortcuts.group.${kind}`,
      rows: kind === "nav" ? [...rows, ...WINDOW_KEYS] : rows,
    };
  });
}
