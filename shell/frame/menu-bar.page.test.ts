/*
 * Tests the menu bar in a real browser page, mostly with keyboard events handed straight to
 * `handleKey`, otherwise with real pointer clicks. `start` puts a bar with the sample menus into
 * the page and records the ids of chosen items, so a test can tell which entry ran. The tests lean
 * on the ids, labels and order of that sample, and a change there shifts the expected results.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { FrameMenuItem } from "./contract.ts";
import { element } from "./element.ts";
import { createMenuBar } from "./menu-bar.ts";
import "./frame.css";

const accelerator = { ctrl: true, shift: false, alt: false, meta: false };
/**
 * A given key becomes a Ctrl shortcut. `keys` stays null, so rows show no shortcut and the spoken
 * text is the bare label.
 */
const item = (id: number, label: string, key?: string): FrameMenuItem => ({
  ...{ kind: "item", id, label, keys: null },
  accelerator: key ? { ...accelerator, key } : null,
});
const menu: FrameMenuItem[] = [
  { kind: "submenu", label: "File", items: [item(1, "New"), { kind: "separator" }, item(2, "Quit")] },
  {
    kind: "submenu",
    label: "Note",
    items: [
      { kind: "submenu", label: "Value", items: [item(3, "Whole"), item(4, "Half")] },
      item(5, "Dot"),
      item(6, "Loop", "l"),
      item(7, "Zoom", "="),
    ],
  },
];

// Open menus are appended to the body by the bar itself, so the whole body is emptied rather than
// just the bar's elements.
afterEach(() => document.body.replaceChildren());

const start = () => {
  const clicked: number[] = [];
  const bar = createMenuBar((id) => clicked.push(id));
  bar.set(menu);
  document.body.append(...bar.elements);
  // Gives what `handleKey` returns: true when the bar has used the key, false when it is left to
  // the page.
  const press = (key: string, more: KeyboardEventInit = {}) =>
    bar.handleKey(new KeyboardEvent("keydown", { key, ...more }));
  return { clicked, press, bar };
};

// Separators don't count as rows, so two steps down from File reach Quit. In the fourth case
// ArrowRight brings Note down with nothing highlighted; ArrowDown then takes Value, ArrowRight
// enters at Whole and ArrowDown reaches Half, id 4. In the last case the first Escape already
// leaves the bar, so Enter finds nothing to choose.
test.each([
  ["the first item", "F10 ArrowDown Enter", [1]],
  ["past the line", "F10 ArrowDown ArrowDown Enter", [2]],
  ["up to the last one", "F10 ArrowDown ArrowUp Enter", [2]],
  ["the next menu's submenu", "F10 ArrowDown ArrowRight ArrowDown ArrowRight ArrowDown Enter", [4]],
  ["out of a submenu again", "F10 ArrowRight ArrowDown ArrowRight ArrowLeft ArrowDown Enter", [5]],
  ["by letter", "F10 n ArrowDown d Enter", [5]],
  ["away", "F10 ArrowDown Escape Escape Enter", []],
])("keys lead to %s", (_, keys, expected) => {
  const { clicked, press } = start();
  for (const key of keys.split(" ")) press(key);
  expect(clicked).toEqual(expected);
  expect(document.querySelector(".dropdown-menu")).toBeNull();
});

test("the document hears each time that the bar comes into use", () => {
  let count = 0;
  const bar = createMenuBar(
    () => {},
    () => (count += 1),
  );
  bar.set(menu);
  // Only the step from unused to used counts: the first F10 and the one after Escape. ArrowRight
  // moves within a bar already in use.
  for (const key of ["F10", "ArrowRight", "Escape", "F10"])
    bar.handleKey(new KeyboardEvent("keydown", { key }));
  expect(count).toBe(2);
});

test("screen readers hear the highlighted row", () => {
  const { press } = start();
  // An `output` element has the role "status" by default, which is how the bar's hidden speech
  // line is found.
  const speech = page.getByRole("status");
  press("F10");
  expect(speech.element().textContent).toBe("File");
  press("ArrowDown");
  expect(speech.element().textContent).toBe("New");
  press("Escape");
  expect(speech.element().textContent).toBe("");
});

test("Escape gives the keyboard back at once, and the next click opens another menu", async () => {
  const { press } = start();
  const opened = () => document.querySelector("[aria-expanded=true]")?.textContent;
  await userEvent.click(page.getByRole("menuitem", { name: "File" }));
  expect(opened()).toBe("File");
  press("Escape");
  // The bar is out of use after one Escape, so the digit isn't swallowed as a letter search.
  expect(press("5")).toBe(false);
  const note = page.getByRole("menuitem", { name: "Note" });
  await userEvent.click(note);
  expect(opened()).toBe("Note");
  // This menu came down by a press, not by the pointer passing over, so a second press on it
  // closes it.
  await userEvent.click(note);
  expect(opened()).toBeUndefined();
});

test("a menu that the pointer passes over on its way down stays at the click", async () => {
  start();
  await userEvent.click(page.getByRole("menuitem", { name: "File" }));
  // The pointer enters Note before it presses, which already brings that menu down. Without the
  // bar's note of this, the press would count as a second one and close it.
  await userEvent.click(page.getByRole("menuitem", { name: "Note" }));
  expect(document.querySelector("[aria-expanded=true]")?.textContent).toBe("Note");
});

test("a double click on an entry presses nothing beneath", async () => {
  const { clicked } = start();
  const press = vi.fn();
  await userEvent.click(page.getByRole("menuitem", { name: "File" }));
  const { x, y } = page.getByRole("menuitem", { name: "New" }).element().getBoundingClientRect();
  // Fills the window beneath the menu. Choosing on the first release removes the menu, so the
  // second press of the double click would land here if nothing covered the spot.
  const beneath = element("button", { onpointerdown: press });
  beneath.style.cssText = "position: fixed; inset: 0";
  document.body.append(beneath);
  await userEvent.dblClick(document.body, { position: { x: x + 5, y: y + 5 }, force: true });
  expect(clicked).toEqual([1]);
  expect(press).not.toHaveBeenCalled();
});

test("only the menu's own keys are taken from the page", () => {
  const { clicked, press } = start();
  const ctrl = { ctrlKey: true };
  // In order: the plain shortcut; the same physical key on a Cyrillic layout, matched by its code;
  // and plus for the equals sign, where Shift is ignored because the shortcut's key is no letter.
  // The other three fail for want of Ctrl, for an extra Shift on a letter, and for having no
  // shortcut.
  const taken = [
    press("l", ctrl),
    press("д", { ...ctrl, code: "KeyL" }),
    press("+", { ...ctrl, shiftKey: true }),
    press("l"),
    press("l", { ...ctrl, shiftKey: true }),
    press("n", ctrl),
  ];
  expect(taken).toEqual([true, true, true, false, false, false]);
  expect(clicked).toEqual([6, 6, 7]);
});

test("a shortcut leaves the open bar and does its work", () => {
  const { clicked, press } = start();
  // Once with only the bar highlighted, once with a menu down. Ctrl+S belongs to no entry here, so
  // it closes the bar and is passed on; the digit after it shows that the bar is really out of
  // use.
  for (const keys of [["F10"], ["F10", "ArrowDown"]]) {
    for (const key of keys) press(key);
    expect(press("s", { ctrlKey: true })).toBe(false);
    expect(press("5")).toBe(false);
  }
  press("F10");
  press("l", { ctrlKey: true });
  expect(clicked).toEqual([6]);
});

test("a tap on Alt opens the bar, Alt with another key does not, and on a Mac neither", () => {
  // The platform is read at each key press, so changing the mock halfway affects a bar that
  // already exists.
  const platform = vi.spyOn(navigator, "platform", "get").mockReturnValue("Win32");
  const { press, bar } = start();
  const release = () => bar.handleKey(new KeyboardEvent("keyup", { key: "Alt" }));
  press("Alt", { altKey: true });
  // Any other key between Alt's press and release ends the tap, so the release that follows opens
  // nothing.
  press("1", { altKey: true });
  expect(release()).toBe(false);
  press("Alt", { altKey: true });
  expect(release()).toBe(true);
  // Puts the bar out of use again, so that the last release is judged from a closed bar.
  press("Escape");
  platform.mockReturnValue("MacIntel");
  press("Alt", { altKey: true });
  expect(release()).toBe(false);
});
