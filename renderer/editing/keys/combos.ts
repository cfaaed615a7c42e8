import { isApplePlatform, runtimePlatform } from "./platform.ts";

/*
 * A combo is a key with its modifiers as text: "r", "Mod+Shift+z", "Alt+ArrowUp". "Mod" is Command or
 * Control, on every platform alike. Shift is named only with letters and named keys: with others the
 * character that it makes is the key.
 */

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "metaKey" | "ctrlKey" | "altKey" | "shiftKey">;

export function comboFromEvent({ key, code, metaKey, ctrlKey, altKey, shiftKey }: KeyPress): string {
  // Alt makes other characters of the keys ("å" for A on a Mac), so there the place of the key counts.
  const name = (altKey && keyFromCode(code)) || normalizeKey(key);
  const isShiftNamed = shiftKey && (name.length > 1 || /^[a-z]$/.test(name));
  const modifiers = [(metaKey || ctrlKey) && "Mod", altKey && "Alt", isShiftNamed && "Shift"];
  return [...modifiers.filter(Boolean), name].join("+");
}

const PUNCTUATION: Readonly<Record<string, string>> = { Period: ".", Minus: "-" };

/** The letter, digit or sign of a physical key; undefined for all others. */
export function keyFromCode(code: string): string | undefined {
  const [, character] = /^(?:Digit|Key)(.+)$/.exec(code) ?? [];
  return character?.toLowerCase() ?? PUNCTUATION[code];
}

/** The name of a typed key, the same with and without Caps Lock. */
export function normalizeKey(key: string): string {
  if (key === " ") return "Space";
  return key.length === 1 ? key.toLowerCase() : key;
}

/** How keys are shown: on Apple's platforms, and elsewhere. All others show their own name. */
const KEY_SIGNS: Readonly<Record<string, readonly [apple: string, elsewhere: string]>> = {
  Mod: ["⌘", "Ctrl"],
  Shift: ["⇧", "Shift"],
  Alt: ["⌥", "Alt"],
  ArrowLeft: ["←", "Left"],
  ArrowRight: ["→", "Right"],
  ArrowUp: ["↑", "Up"],
  ArrowDown: ["↓", "Down"],
  Enter: ["⏎", "Enter"],
  Delete: ["⌦", "Del"],
  Backspace: ["⌫", "Backspace"],
  Tab: ["⇥", "Tab"],
};

/** The combo as menus and hints show it: "⌘⇧Z" or "Ctrl+Shift+Z". */
export function formatCombo(combo: string, platform = runtimePlatform()): string {
  const isApple = isApplePlatform(platform);
  return combo
    .split(/\+(?=.)/)
    .map((part) => KEY_SIGNS[part]?.[isApple ? 0 : 1] ?? (part.length === 1 ? part.toUpperCase() : part))
    .join(isApple ? "" : "+");
}
