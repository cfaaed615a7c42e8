import {
  actionKeys,
  actionLabel,
  comboParts,
  formatCombo,
  isMenuKey,
  type MenuActionId,
} from "@quavrelle/bridge";
import type { Translator } from "@quavrelle/i18n";
import type { MenuTemplate, Shell } from "@quavrelle/shell/api";
import { mainTranslator } from "../locale.ts";
import { openManual } from "../manual.ts";
import { type MenuCalls, type MenuEntry, menuEntries } from "./entries.ts";

interface InstallParts {
  shell: Shell;
  dispatch: (id: MenuActionId) => void;
  checkUpdates: (() => void) | undefined;
  site: string | null;
  logFolder: string;
}

/** Builds the menu bar in the main translator's language. */
export const installApplicationMenu = ({
  shell,
  dispatch,
  checkUpdates,
  site,
  logFolder,
}: InstallParts): void => {
  const translator = mainTranslator();
  const { app, log, opener } = shell;
  const calls = {
    checkUpdates,
    openManual: site ? () => void openManual(shell, site) : undefined,
    openLogs: () =>
      void opener.folder(logFolder).catch((error) => log.warn("[main] could not open the logs", error)),
  };
  shell.setMenu(buildApplicationMenu({ translator, platform: app.platform, dispatch, calls }));
};

interface MenuOptions {
  translator: Translator;
  platform: string;
  /** Carries out an item's action. */
  dispatch: (id: MenuActionId) => void;
  calls: MenuCalls;
}

/** The menu bar in the translator's language. It knows nothing of what is available or on. */
export const buildApplicationMenu = ({
  translator,
  platform,
  dispatch,
  calls,
}: MenuOptions): MenuTemplate[] => {
  const { t } = translator;
  const isMac = platform === "darwin";

  const action = (id: MenuActionId): MenuTemplate => {
    const item = { label: actionLabel(id, t), click: () => dispatch(id) };
    // The last one: keyboards of Apple have no Delete.
    const combo = actionKeys(id, platform).at(-1);
    if (combo === undefined) return item;
    if (isPageKey(combo, isMac)) {
      const pageKey = formatCombo(combo, platform);
      return { ...item, label: `${item.label} (${pageKey})`, pageKey };
    }
    return { ...item, accelerator: acceleratorOf(combo), registerAccelerator: isMenuKey(id) };
  };

  const template = (entry: MenuEntry): MenuTemplate => {
    if (entry === "line") return { type: "separator" };
    if (typeof entry === "string") return action(entry);
    switch (entry.kind) {
      case "call":
        return { label: t(entry.label), click: entry.run };
      case "role":
        return { role: entry.role, ...(entry.label && { label: t(entry.label) }) };
      case "submenu":
        return {
          label: typeof entry.label === "string" ? t(entry.label) : entry.label.literal,
          submenu: entry.items.map(template),
          ...(entry.role && { role: entry.role }),
        };
    }
  };

  return menuEntries(isMac, calls).map(template);
};

/**
 * Whether the item's name tells the key, because a platform's menu that shows it would take it from the page:
 * keys that write something, and on a Mac all without Command.
 */
function isPageKey(combo: string, isMac: boolean): boolean {
  const parts = comboParts(combo);
  return !parts.includes("Mod") && (isMac || parts.at(-1)!.length === 1);
}

const ACCELERATOR_WORDS: Readonly<Record<string, string>> = { Mod: "CmdOrCtrl", Enter: "Return" };

/** The combo as the shell reads it: "Mod+Shift+z" gives "CmdOrCtrl+Shift+Z". */
const acceleratorOf = (combo: string): string =>
  comboParts(combo)
    .map(
      (part) =>
        ACCELERATOR_WORDS[part] ?? (part.length === 1 ? part.toUpperCase() : part.replace("Arrow", "")),
    )
    .join("+");
