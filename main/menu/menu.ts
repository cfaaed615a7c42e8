import type { MenuActionId } from "@quavrelle/bridge";
import type { Translator } from "@quavrelle/i18n";
import type { MenuTemplate } from "@quavrelle/shell/api";
import { type MenuCalls, type MenuEntry, menuEntries, productName } from "./entries.ts";
import { hasCommandModifier, hintInWords, hintOf } from "./key-hints.ts";

interface MenuOptions {
  translator: Translator;
  mac: boolean;
  /** Carries out an item's action. */
  dispatch: (id: MenuActionId) => void;
  calls: MenuCalls;
}

/** The menu bar in the translator's language. It knows nothing of what is available or on. */
export const buildApplicationMenu = ({ translator, mac, dispatch, calls }: MenuOptions): MenuTemplate[] => {
  const text = (label: Extract<MenuEntry, { kind: "submenu" }>["label"]) =>
    typeof label === "string" ? translator.t(label, { app: productName }) : label.literal;

  const action = ({ label, id, key }: Extract<MenuEntry, { kind: "action" }>): MenuTemplate => {
    const item = { label: text(label), click: () => dispatch(id) };
    if (!key) return item;
    if (key.by === "hint")
      return { ...item, label: `${item.label} (${mac ? key.text : hintInWords(key.text)})` };
    if (key.by === "page" && mac && !hasCommandModifier(key.text))
      return { ...item, label: `${item.label} (${hintOf(key.text)})` };
    return { ...item, accelerator: key.text, registerAccelerator: key.by === "registered" };
  };

  const template = (entry: MenuEntry): MenuTemplate => {
    switch (entry.kind) {
      case "line":
        return { type: "separator" };
      case "action":
        return action(entry);
      case "call":
        return { label: text(entry.label), click: entry.run };
      case "role":
        return { role: entry.role, ...(entry.label && { label: text(entry.label) }) };
      case "submenu":
        return {
          label: text(entry.label),
          submenu: entry.items.map(template),
          ...(entry.role && { role: entry.role }),
        };
    }
  };

  return menuEntries(mac, calls).map(template);
};
