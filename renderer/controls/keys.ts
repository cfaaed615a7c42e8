import type { KeyboardEvent } from "react";

/**
 * Keeps a key within the control that has the focus, so that typing there never edits the score. Keys with Ctrl or Cmd
 * are for the program.
 */
export function stopGridKeys(event: KeyboardEvent): void {
  if (!PASSING_KEYS.includes(event.key) && !event.ctrlKey && !event.metaKey) event.stopPropagation();
}

/** They close things, and lead to the next control or part of the window. */
const PASSING_KEYS = ["Escape", "Tab", "F6"];

/**
 * Whether a key belongs to a text composition (Japanese, Chinese ...). Enter and Escape then confirm or
 * cancel the conversion, and are no answer to anything else.
 */
export function isComposing(event: KeyboardEvent | globalThis.KeyboardEvent): boolean {
  const native = "nativeEvent" in event ? event.nativeEvent : event;
  // Some input methods tell of a composition by this code alone.
  return native.isComposing || native.keyCode === 229;
}

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "metaKey" | "ctrlKey" | "altKey" | "shiftKey">;

/** The combo of a pressed key, written as the key map has it. */
export function comboFromEvent({ key, code, metaKey, ctrlKey, altKey, shiftKey }: KeyPress): string {
  const hasCommand = metaKey || ctrlKey;
  // A Latin letter says which key was meant, on every layout. Where Alt makes another character of it ("å" for A on a
  // Mac), and where keys write Cyrillic, Greek, Hebrew or Arabic letters, the place of the key counts. A German "ß" is no
  // key of the score, whatever others have in its place.
  const isOtherLetter = /^\p{L}$/u.test(key) && (hasCommand || !/^\p{Script=Latin}$/u.test(key));
  const isPlaceMeant = !/^[a-z]$/i.test(key) && (altKey || isOtherLetter);
  const name = (isPlaceMeant && keyFromCode(code)) || normalizeKey(key, code);
  const isShiftNamed = shiftKey && (name.length > 1 || /^[a-z]$/.test(name));
  const modifiers = [hasCommand && "Mod", altKey && "Alt", isShiftNamed && "Shift"];
  return [...modifiers.filter(Boolean), name].join("+");
}

const PUNCTUATION: Readonly<Record<string, string>> = { Period: ".", Minus: "-" };

/** The letter, digit or sign of a physical key; undefined for all others. */
function keyFromCode(code: string): string | undefined {
  const [, character] = /^(?:Digit|Key)(.+)$/.exec(code) ?? [];
  return character?.toLowerCase() ?? PUNCTUATION[code];
}

/** The name of a typed key, the same with and without Caps Lock, and on keypads that write a decimal comma. */
function normalizeKey(key: string, code: string): string {
  if (key === " ") return "Space";
  if (key === "," && code === "NumpadDecimal") return ".";
  return key.length === 1 ? key.toLowerCase() : key;
}
