import { type CursorPosition, sameAddress } from "@quavrelle/model";
import { useLayoutEffect, useRef } from "react";
import type { LayoutMode } from "../../contracts/index.ts";
import { windowStore } from "../window-store.ts";

const isSamePlace = (a: CursorPosition, b: CursorPosition): boolean =>
  sameAddress(a, b) && a.isGrace === b.isGrace && a.graceIndex === b.graceIndex;

/**
 * Keeps the cursor in view wherever it goes, and when the music is laid out another way. For the component that
 * draws the score view: the music must be engraved first, as an edit may move the cursor into a bar that it has
 * only just made.
 */
export function useCursorInView(focus: CursorPosition, layoutMode: LayoutMode): void {
  const last = useRef({ focus, layoutMode });
  useLayoutEffect(() => {
    const isInPlace = isSamePlace(focus, last.current.focus) && layoutMode === last.current.layoutMode;
    if (!isInPlace) windowStore.getState().scrollToAddress?.(focus);
    last.current = { focus, layoutMode };
  }, [focus, layoutMode]);
}
