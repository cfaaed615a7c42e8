/*
 * Checks how combos are shown on Apple's platforms and elsewhere, with "+" as a key too: "Alt++"
 * splits into "Alt" and "+".
 */
import { expect, test } from "vitest";
import { formatCombo } from "./combos.ts";

test.each([
  ["Mod+Shift+z", "⌘⇧Z", "Ctrl+Shift+Z"],
  ["+", "+", "+"],
  ["Alt++", "⌥+", "Alt++"],
  ["Delete", "⌦", "Del"],
  ["Alt+Shift+ArrowRight", "⌥⇧→", "Alt+Shift+Right"],
  ["Home", "Home", "Home"],
])("%s is shown as %s or %s", (combo, apple, elsewhere) => {
  expect(formatCombo(combo, "MacIntel")).toBe(apple);
  expect(formatCombo(combo, "Win32")).toBe(elsewhere);
});
