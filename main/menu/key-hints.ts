const symbols: Record<string, string> = { Shift: "⇧", Alt: "⌥", Return: "⏎", Backspace: "⌫" };
const words: Record<string, string> = {
  "⌘": "Ctrl",
  "⇧": "Shift",
  "⌥": "Alt",
  "⏎": "Enter",
  "⌫": "Backspace",
  "⌦": "Del",
};

/** An accelerator in the symbols of macOS: "Shift+Space" gives "⇧Space". */
export const hintOf = (accelerator: string): string =>
  accelerator
    .split("+")
    .map((part) => symbols[part] ?? part)
    .join("");

/** The same hint for keyboards without those symbols: "⌥1" gives "Alt+1". */
export const hintInWords = (hint: string): string =>
  [...hint].map((character) => words[character] ?? character).join("+");

const commandModifiers = ["CmdOrCtrl", "Command", "Cmd", "Control", "Ctrl", "Super"];

export const hasCommandModifier = (accelerator: string): boolean =>
  accelerator.split("+").some((part) => commandModifiers.includes(part));
