/*
 * Compares the keys printed in the menu bar with those in the keymap, both brought into lines such
 * as "file.save: Ctrl+S".
 */
import { expect, test } from "vitest";
import { type MenuEntry, menuEntries } from "../main/menu/entries.ts";
import { hintInWords } from "../main/menu/key-hints.ts";
import { createKeymap, formatCombo } from "../renderer/editing/keys/index.ts";
import { parseAccelerator } from "../shell/chromium/menu.ts";

const keysOf = (entry: MenuEntry): string[] => {
  if (entry.kind === "submenu") return entry.items.flatMap(keysOf);
  // Entries without a key, and those whose key is "registered", give no line and so are not
  // compared.
  if (entry.kind !== "action" || !entry.key || entry.key.by === "registered") return [];
  const { by, text } = entry.key;
  return [`${entry.id}: ${by === "hint" ? hintInWords(text) : parseAccelerator(text).shown}`];
};

test("the menu bar shows the very keys that the score answers", () => {
  const shown = menuEntries(false, { checkUpdates: undefined, openManual: undefined, openLogs() {} }).flatMap(
    keysOf,
  );
  expect(shown).toContain("file.save: Ctrl+S");
  const answered = createKeymap("Linux").map(
    ({ menuId, combo }) => `${menuId}: ${formatCombo(combo, "Linux")}`,
  );
  // What remains are the lines that the keymap lacks, so a failure names them. Keys without a menu
  // entry don't matter here.
  expect(shown.filter((line) => !answered.includes(line))).toEqual([]);
});
