/*
 * Checks how accelerators are parsed and how a menu template becomes items and clicks. The menu
 * module reads the platform into constants while it loads, so each test loads a fresh copy under a
 * stubbed `process`, and the stub is removed afterwards.
 */
import { afterEach, expect, test, vi } from "vitest";

/** The module as it is on another system, for which it asks when it is loaded. */
const menuOn = (platform: "linux" | "darwin") => {
  vi.stubGlobal("process", Object.create(process, { platform: { value: platform } }));
  // Without this the import would return the copy already loaded, with the constants of the
  // earlier platform.
  vi.resetModules();
  return import("./menu.ts");
};
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

// The last column lists the held modifiers in the fixed order ctrl, alt, shift, meta, then the
// key. Space is the key " ", hence two blanks after "shift".
test.each([
  ["linux", "CmdOrCtrl+N", "Ctrl+N", "ctrl n"],
  ["linux", "Shift+CmdOrCtrl+S", "Ctrl+Shift+S", "ctrl shift s"],
  ["linux", "CmdOrCtrl+=", "Ctrl+=", "ctrl ="],
  ["linux", "CmdOrCtrl+-", "Ctrl+-", "ctrl -"],
  ["linux", "CmdOrCtrl+,", "Ctrl+,", "ctrl ,"],
  ["linux", "CmdOrCtrl+Return", "Ctrl+Enter", "ctrl enter"],
  ["linux", "Alt+Shift+Right", "Alt+Shift+Right", "alt shift arrowright"],
  ["linux", "Shift+Space", "Shift+Space", "shift  "],
  ["darwin", "Shift+CmdOrCtrl+S", "⇧⌘S", "shift meta s"],
  ["darwin", "CmdOrCtrl+Alt+Right", "⌥⌘→", "alt meta arrowright"],
] as const)("on %s, accelerator %s", async (platform, text, shown, keys) => {
  const { accelerator, shown: label } = (await menuOn(platform)).parseAccelerator(text);
  const { key, ...held } = accelerator;
  expect(label).toBe(shown);
  expect([...Object.entries(held).flatMap(([name, isHeld]) => (isHeld ? name : [])), key].join(" ")).toBe(
    keys,
  );
});

// `services` and `hide` yield nothing on Linux. That leaves separators first, last and twice in a
// row, and only one survives, between Rest and Quit.
test("items of other platforms are left out, with the lines around them; keys stand beside the names", async () => {
  const quit = vi.fn();
  const open = vi.fn();
  const { buildMenu } = await menuOn("linux");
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
  // Left-out items take no number, so Quit is 3 after Open and Rest.
  clicks.get(3)?.();
  expect(quit).toHaveBeenCalledOnce();
  expect(open).not.toHaveBeenCalled();
});
