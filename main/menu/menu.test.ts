import { MENU_ACTION_IDS, type MenuActionId } from "@quavrelle/bridge";
import { createTranslator } from "@quavrelle/i18n";
import type { MenuTemplate } from "@quavrelle/shell/api";
import { expect, test, vi } from "vitest";
import type { MenuCalls } from "./entries.ts";
import { buildApplicationMenu } from "./menu.ts";

const none = { checkUpdates: undefined, openManual: undefined, openLogs() {} };

const menuOf = (mac: boolean, calls: MenuCalls = none, translator = createTranslator("en")) => {
  const chosen: MenuActionId[] = [];
  const dispatch = (id: MenuActionId) => void chosen.push(id);
  const items = buildApplicationMenu({ translator, platform: mac ? "darwin" : "linux", dispatch, calls });
  const flat = (entries: readonly MenuTemplate[]): MenuTemplate[] =>
    entries.flatMap((item) => ("submenu" in item ? [item, ...flat(item.submenu)] : [item]));
  const clickable = flat(items).filter((item) => "click" in item);
  /** How the item of an action looks. */
  const item = (id: MenuActionId) =>
    clickable.find(({ click }) => {
      chosen.length = 0;
      click();
      return chosen[0] === id;
    });
  return { items, clickable, chosen, item };
};

test.each([true, false])("every action but the context menu's three is there once (macOS: %s)", (mac) => {
  const { clickable, chosen } = menuOf(mac);
  for (const { click } of clickable) click();
  const contextOnly = ["beat.text", "beat.chord", "beat.lyrics"];
  expect(chosen.toSorted()).toEqual(MENU_ACTION_IDS.filter((id) => !contextOnly.includes(id)).toSorted());
});

test("labels are translated and show keys as the platform writes them", () => {
  const [mac, other] = [menuOf(true), menuOf(false)];
  const look = (id: MenuActionId) =>
    [mac, other].map((menu) => {
      const { label, accelerator, registerAccelerator } = menu.item(id)!;
      return [label, accelerator, registerAccelerator].filter((part) => part !== undefined).join(" | ");
    });
  expect(look("note.durWhole")).toEqual(["Whole Note (⌥1)", "Whole Note (Alt+1)"]);
  expect(look("play.playPause")).toEqual(["Play / Pause (Space)", "Play / Pause | Space | false"]);
  expect(look("view.nextBarIssue")[1]).toContain("| Alt+Shift+Right | false");
  expect(look("note.tuplet")).toEqual(["Tuplet… (⌥T)", "Tuplet… (Alt+T)"]);
  expect(look("edit.redo")[1]).toContain("| CmdOrCtrl+Shift+Z | false");
  expect(look("bar.systemBreak")[1]).toContain("| CmdOrCtrl+Return | false");
  expect(look("play.loop")[1]).toContain("| CmdOrCtrl+L | true");
  expect(look("bar.timeKey")[1]).toBe("Time & Key Signature…");
  expect(look("play.speed050")).toEqual(["×0.50", "×0.50"]);
});

test("another language changes every label but the speeds", () => {
  const translator = { ...createTranslator("en"), t: (key: string) => `[${key}]` };
  const { clickable } = menuOf(false, none, translator);
  const kept = clickable.map(({ label }) => label).filter((label) => !label.startsWith("["));
  expect(kept).toEqual(["×0.50", "×0.75", "×1.50", "×2.00"]);
});

test("the update check and the manual are offered only where there are any", () => {
  const labels = (menu: ReturnType<typeof menuOf>) => menu.clickable.map(({ label }) => label);
  const open = vi.fn();
  const check = "Check for Updates…";
  expect(labels(menuOf(false))).not.toContain(check);
  const full = menuOf(false, { ...none, checkUpdates: open, openManual: open });
  expect(labels(full).slice(-2)[0]).toBe(check);
  expect(labels(full)).toHaveLength(labels(menuOf(false)).length + 2);
});
