/*
 * Moves the score's cursor by setting the selection in `scoreStore`. Jumps all go through
 * `jumpToAddress`, which also scrolls; a pointer's position is taken as it is, without scrolling.
 */
import {
  type BeatAddress,
  type CursorPosition,
  clampPosition,
  collapseTo,
  type VoiceAddress,
} from "@quavrelle/model";
import { scoreStore } from "../editing/index.ts";
import { windowStore } from "./window-store.ts";

/** Puts the cursor on the beat, or the nearest one there is, and brings it into view. */
export function jumpToAddress({ trackIndex, barIndex, voiceIndex, beatIndex }: BeatAddress): void {
  const { model, selection } = scoreStore.getState();
  // A beat address names no string, so the cursor keeps its own.
  const { string } = selection.focus;
  const position = clampPosition(model, { trackIndex, barIndex, voiceIndex, beatIndex, string });
  scoreStore.setSelection(collapseTo(position));
  // Without a view to scroll, the selection is set all the same.
  windowStore.getState().scrollToAddress?.(position);
}

export const jumpToBar = ({ trackIndex, barIndex, voiceIndex }: VoiceAddress): void =>
  jumpToAddress({ trackIndex, barIndex, voiceIndex, beatIndex: 0 });

export function selectFromPointer(position: CursorPosition, extend: boolean): void {
  // Extending moves only the focus.
  const { anchor } = scoreStore.getState().selection;
  scoreStore.setSelection(extend ? { anchor, focus: position } : collapseTo(position));
}
