/*
 * A combo is a key with its modifiers as text: "r", "Mod+Shift+z", "Alt+ArrowUp". "Mod" is Command or
 * Control, on every platform alike. Shift is named only with letters and named keys: with others the
 * character that it makes is the key.
 */

/** The platform as the page names it; "darwin" where it doesn't. */
export const runtimePlatform = (): string => globalThis.navigator?.platform || "darwin";

export const isApplePlatform = (platform: string): boolean => /mac|darwin|iphone|ipad|ipod/i.test(platform);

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

/** The modifiers of a combo and its key. The key may be "+" itself. */
export const comboParts = (combo: string): readonly string[] => combo.split(/\+(?=.)/);

/** The combo as menus and hints show it: "⌘⇧Z" or "Ctrl+Shift+Z". */
export function formatCombo(combo: string, platform = runtimePlatform()): string {
  const isApple = isApplePlatform(platform);
  return comboParts(combo)
    .map((part) => KEY_SIGNS[part]?.[isApple ? 0 : 1] ?? (part.length === 1 ? part.toUpperCase() : part))
    .join(isApple ? "" : "+");
}
