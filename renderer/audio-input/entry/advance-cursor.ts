import { advanceCursor, scoreStore } from "../../editing/index.ts";

/** Goes on as after a typed note: to the next beat, or to a new one at the end of the voice. */
export function advanceFromCursor(): void {
  const { model, selection } = scoreStore.getState();
  const next = advanceCursor(model, selection);
  if (next.kind === "select") scoreStore.setSelection(next.selection);
  else scoreStore.apply(next.command);
}
