import { type CursorPosition, sameAddress } from "@quavrelle/model";
import { useLayoutEffect, useRef } from "react";
import { windowStore } from "../window-store.ts";

const isSamePlace = (a: CursorPosition, b: CursorPosition): boolean =>
  sameAddress(a, b) && a.isGrace === b.isGrace && a.graceIndex === b.graceIndex;

/**
 * Keeps the cursor in view wherever it goes. For the component that draws the score view: the music must be
 * engraved first, as an edit may move the cursor into a bar that it has only just made.
 */
export function useCursorInView(focus: CursorPosition): void {
  const last = useRef(focus);
  useLayoutEffect(() => {
    if (!isSamePlace(focus, last.current)) windowStore.getState().scrollToAddress?.(focus);
    last.current = focus;
  }, [focus]);
}
