import { expect, test, vi } from "vitest";
import { buildMenu, parseAccelerator } from "./menu.ts";

test.each([
  ["CmdOrCtrl+N", "Ctrl+N", "ctrl n"],
  ["Shift+CmdOrCtrl+S", "Ctrl+Shift+S", "ctrl shift s"],
  ["CmdOrCtrl+=", "Ctrl+=", "ctrl ="],
  ["CmdOrCtrl+-", "Ctrl+-", "ctrl -"],
  ["CmdOrCtrl+,", "Ctrl+,", "ctrl ,"],
  ["CmdOrCtrl+Return", "Ctrl+Enter", "ctrl enter"],
  ["Alt+Shift+Right", "Alt+Shift+Right", "alt shift arrowright"],
  ["Shift+Space", "Shift+Space", "shift  "],
])("accelerator %s", (text, shown, keys) => {
  const { accelerator, shown: label } = parseAccelerator(text);
  const { key, ...held } = accelerator;
  expect(label).toBe(shown);
  expect([...Object.entries(held).flatMap(([name, isHeld]) => (isHeld ? name : [])), key].join(" ")).toBe(
    keys,
  );
});

test("items of other platforms are left out, with the lines around them; keys stand beside the names", () => {
  const quit = vi.fn();
  const open = vi.fn();
  const { items, clicks } = buildMenu(
    [
      {
        label: "File",
        submenu: [
          { role: "services" },
          { type: "separator" },
          { label: "Open", click: open, accelerator: "CmdOrCtrl+O", registerAccelerator: false },
          { label: "Rest (R)", click: open, pageKey: "R" },
          { type: "separator" },
          { role: "hide" },
          { type: "separator" },
          { role: "quit", label: "Quit" },
          { type: "separator" },
        ],
      },
    ],
    quit,
  );
  const item = { kind: "item", accelerator: null, keys: null };
  expect(items).toEqual([
    {
      kind: "submenu",
      label: "File",
      items: [
        { ...item, id: 1, label: "Open", keys: "Ctrl+O" },
        { ...item, id: 2, label: "Rest", keys: "R" },
        { kind: "separator" },
        { ...item, id: 3, label: "Quit", keys: "Ctrl+Q", accelerator: expect.objectContaining({ key: "q" }) },
      ],
    },
  ]);
  clicks.get(3)?.();
  expect(quit).toHaveBeenCalledOnce();
  expect(open).not.toHaveBeenCalled();
});
