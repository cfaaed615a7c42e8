import type { MenuTemplate } from "../api.ts";
import type { Accelerator, FrameMenuItem } from "../frame/contract.ts";

const isMac = process.platform === "darwin";

const modifiers = ["ctrl", "alt", "shift", "meta"] as const;
type Modifier = (typeof modifiers)[number];

const modifierNames: Record<string, Modifier> = {
  CmdOrCtrl: isMac ? "meta" : "ctrl",
  CommandOrControl: isMac ? "meta" : "ctrl",
  Command: "meta",
  Cmd: "meta",
  Super: "meta",
  Control: "ctrl",
  Ctrl: "ctrl",
  Alt: "alt",
  Option: "alt",
  Shift: "shift",
};

/** As `KeyboardEvent.key` has them, where that differs from the accelerator's word. */
const keyNames: Record<string, string> = {
  Space: " ",
  Return: "enter",
  Right: "arrowright",
  Left: "arrowleft",
  Up: "arrowup",
  Down: "arrowdown",
  Plus: "+",
};

const shownModifiers: Record<Modifier, string> = isMac
  ? { ctrl: "⌃", alt: "⌥", shift: "⇧", meta: "⌘" }
  : { ctrl: "Ctrl+", alt: "Alt+", shift: "Shift+", meta: "Super+" };
const shownKeys: Record<string, string> = isMac
  ? { Return: "⏎", Backspace: "⌫", Right: "→", Left: "←", Up: "↑", Down: "↓" }
  : { Return: "Enter" };

/** Windows has Alt+F4 alone. */
const quitKeys = process.platform === "win32" ? undefined : "CmdOrCtrl+Q";

/** "CmdOrCtrl+Shift+T" as a key that can be compared, and as it is shown. */
export const parseAccelerator = (text: string): { accelerator: Accelerator; shown: string } => {
  const parts = text.split("+");
  const name = parts.pop() || "Plus";
  const held = new Set(parts.map((part) => modifierNames[part]));
  const [ctrl, alt, shift, meta] = modifiers.map((modifier) => held.has(modifier)) as [
    boolean,
    boolean,
    boolean,
    boolean,
  ];
  return {
    accelerator: { ctrl, alt, shift, meta, key: keyNames[name] ?? name.toLowerCase() },
    shown:
      modifiers.map((modifier) => (held.has(modifier) ? shownModifiers[modifier] : "")).join("") +
      (shownKeys[name] ?? name),
  };
};

/** What the frames show of a menu, and what its items do. */
interface BuiltMenu {
  items: FrameMenuItem[];
  clicks: ReadonlyMap<number, () => void>;
}

type ShownItem = Extract<FrameMenuItem, { kind: "item" }>;

export const buildMenu = (templates: readonly MenuTemplate[], quit: () => void): BuiltMenu => {
  const clicks = new Map<number, () => void>();

  const item = (label: string, click: () => void, keys?: string, isRegistered = true): ShownItem => {
    const id = clicks.size + 1;
    clicks.set(id, click);
    const parsed = keys ? parseAccelerator(keys) : null;
    return {
      kind: "item",
      id,
      label,
      keys: parsed?.shown ?? null,
      accelerator: parsed && isRegistered ? parsed.accelerator : null,
    };
  };

  const build = (template: MenuTemplate): FrameMenuItem[] => {
    if ("submenu" in template)
      return [{ kind: "submenu", label: template.label, items: tidy(template.submenu.flatMap(build)) }];
    if ("type" in template) return [{ kind: "separator" }];
    if ("click" in template) {
      const { label, click, accelerator, registerAccelerator, pageKey } = template;
      const shown = item(label, click, accelerator, registerAccelerator);
      return [pageKey ? { ...shown, label: label.replace(` (${pageKey})`, ""), keys: pageKey } : shown];
    }
    // The other roles belong to the menu bar at the top of a Mac's display.
    return template.role === "quit" ? [item(template.label ?? "Quit", quit, quitKeys)] : [];
  };

  return { items: templates.flatMap(build), clicks };
};

/** Without separators at the ends or next to each other, as left-out items leave them. */
const tidy = (items: FrameMenuItem[]) =>
  items.filter(
    ({ kind }, i) =>
      kind !== "separator" || (i > 0 && i < items.length - 1 && items[i - 1]!.kind !== "separator"),
  );
