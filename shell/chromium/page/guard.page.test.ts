/*
 * Fires synthetic key presses inside a guarded iframe and takes the result of `dispatchEvent` as
 * the verdict. Each test builds a frame with a faked platform, then filters lists of combos, so a
 * failure shows the combos that went wrong.
 */
import { expect, onTestFinished, test } from "vitest";
import { guardPage } from "./guard.ts";

/** A frame on another system, guarded as the shell does it: by the function's text. */
const guardedFrame = (platform: string) => {
  const frame = document.body.appendChild(document.createElement("iframe"));
  onTestFinished(() => frame.remove());
  const page = frame.contentWindow as Window & typeof globalThis;
  // Must come before the guard runs, which reads the platform only once.
  Object.defineProperty(page.navigator, "platform", { value: platform });
  // Evaluated in the frame, so `location`, `window` and `HTMLElement` are the frame's own, and the
  // guard's origin check passes.
  page.eval(`(${guardPage})(location.origin)`);
  return page;
};

/** Whether the browser may still act on a key that the page left alone. */
const reachesBrowser = (
  page: Window & typeof globalThis,
  combo: string,
  target: HTMLElement = page.document.body,
) => {
  const keys = combo.split("+");
  // "Alt+Cmd+i" gives the key "i" and leaves "Alt" and "Cmd" as held.
  const key = keys.pop()!;
  const held = (name: string) => keys.includes(name);
  // False once a listener has called `preventDefault`, which needs `cancelable`.
  return target.dispatchEvent(
    new page.KeyboardEvent("keydown", {
      key: key === "Space" ? " " : key,
      ctrlKey: held("Ctrl"),
      altKey: held("Alt"),
      shiftKey: held("Shift"),
      metaKey: held("Cmd"),
      bubbles: true,
      cancelable: true,
    }),
  );
};

test.each([
  ["Win32", ["Alt+F4", "Alt+Space", "Ctrl+c", "a"], ["Ctrl+r", "Ctrl+w", "F5", "Alt+ArrowLeft", "Cmd+m"]],
  ["MacIntel", ["Cmd+h", "Alt+Cmd+h", "Cmd+m", "Cmd+w", "Cmd+`", "Cmd+v"], ["Cmd+r", "Cmd+t", "Alt+Cmd+i"]],
])("on %s the system has its own keys for windows, and the browser none", (platform, theirs, dead) => {
  const page = guardedFrame(platform);
  expect(theirs.filter((combo) => !reachesBrowser(page, combo))).toEqual([]);
  expect(dead.filter((combo) => reachesBrowser(page, combo))).toEqual([]);
});

test("on a Mac, Control with a letter belongs to the text field", () => {
  const page = guardedFrame("MacIntel");
  const field = page.document.body.appendChild(page.document.createElement("input"));
  const combos = ["Ctrl+n", "Ctrl+o", "Ctrl+Tab", "Cmd+n", "Ctrl+Shift+n"];
  // "Tab" is no single letter, and Shift or Cmd rules out the caret exception.
  expect(combos.filter((combo) => reachesBrowser(page, combo, field))).toEqual(["Ctrl+n", "Ctrl+o"]);
  expect(combos.filter((combo) => reachesBrowser(page, combo))).toEqual([]);
});
