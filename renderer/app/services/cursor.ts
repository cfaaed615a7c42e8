/*
 * Scrolls the score to the selection's focus when that has moved to another place.
 */
import { type CursorPosition, sameAddress } from "@quavrelle/model";
import { scoreStore } from "../../editing/index.ts";
import { windowStore } from "../window-store.ts";

const isSamePlace = (a: CursorPosition, b: CursorPosition): boolean =>
  sameAddress(a, b) && a.isGrace === b.isGrace && a.graceIndex === b.graceIndex;

/** Keeps the cursor in view wherever it goes. */
export const followCursor = (): (() => void) =>
  scoreStore.subscribe(({ selection: { focus } }, { selection: { focus: before } }) => {
    // Other changes of the store come here too; equal places must not scroll the view back.
    if (!isSamePlace(focus, before)) windowStore.getState().scrollToAddress?.(focus);
  });
