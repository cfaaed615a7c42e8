import type { KeyboardEvent } from "react";

/**
 * Keeps a key within the control that has the focus, so that typing there never edits the score.
 * Escape and Tab pass: they close things and move on.
 */
export function stopGridKeys(event: KeyboardEvent): void {
  if (event.key !== "Escape" && event.key !== "Tab") event.stopPropagation();
}

/**
 * Whether a key belongs to a text composition (Japanese, Chinese ...). Enter and Escape then confirm or
 * cancel the conversion, and are no answer to anything else.
 */
export function isComposing(event: KeyboardEvent | globalThis.KeyboardEvent): boolean {
  const native = "nativeEvent" in event ? event.nativeEvent : event;
  return native.isComposing || native.keyCode === 229;
}
