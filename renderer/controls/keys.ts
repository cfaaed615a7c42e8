import type { KeyboardEvent } from "react";

/** They close things, and lead to the next control or part of the window. */
const PASSING_KEYS = ["Escape", "Tab", "F6"];

/** Keeps a key within the control that has the focus, so that typing there never edits the score. */
export function stopGridKeys(event: KeyboardEvent): void {
  if (!PASSING_KEYS.includes(event.key)) event.stopPropagation();
}

/**
 * Whether a key belongs to a text composition (Japanese, Chinese ...). Enter and Escape then confirm or
 * cancel the conversion, and are no answer to anything else.
 */
export function isComposing(event: KeyboardEvent | globalThis.KeyboardEvent): boolean {
  const native = "nativeEvent" in event ? event.nativeEvent : event;
  return native.isComposing || native.keyCode === 229;
}
