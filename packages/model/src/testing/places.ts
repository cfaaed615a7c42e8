import type { CursorPosition } from "../addresses.ts";

/** The place of a beat: an address for updates, and a cursor position on the top string. */
export const at = (barIndex: number, beatIndex = 0, trackIndex = 0, voiceIndex = 0): CursorPosition => ({
  trackIndex,
  barIndex,
  voiceIndex,
  beatIndex,
  string: 1,
});

/** Freezes a record and all it holds, so that code that changes a song in place fails. */
export function deepFreeze<Value>(value: Value): Value {
  if (typeof value === "object" && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value);
    Object.values(value).forEach(deepFreeze);
  }
  return value;
}
