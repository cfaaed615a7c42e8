import { type CursorPosition, isSameList, type SongModel, sameAddress } from "@quavrelle/model";
import { useLayoutEffect, useRef } from "react";
import type { LayoutMode } from "../../contracts/index.ts";
import { windowStore } from "../window-store.ts";

const isSamePlace = (a: CursorPosition, b: CursorPosition): boolean =>
  sameAddress(a, b) && a.isGrace === b.isGrace && a.graceIndex === b.graceIndex;

/** Whether the songs have the same music and system breaks, whatever their tracks are called and how loud they are. */
const isSameMusic = (a: SongModel, b: SongModel): boolean =>
  a === b ||
  (a.masterBars === b.masterBars &&
    a.systemBreaks === b.systemBreaks &&
    (["bars", "systemBreaks"] as const).every((part) =>
      isSameList(
        a.tracks.map((track) => track[part]),
        b.tracks.map((track) => track[part]),
      ),
    ));

/**
 * Keeps the cursor in view wherever it goes, whenever the music is edited there, and when it is laid out another way.
 * For the component that draws the score view: the music must be engraved first, as an edit may move the cursor into
 * a bar that it has only just made.
 */
export function useCursorInView(focus: CursorPosition, song: SongModel, layoutMode: LayoutMode): void {
  const last = useRef({ focus, song, layoutMode });
  useLayoutEffect(() => {
    const before = last.current;
    last.current = { focus, song, layoutMode };
    const isInPlace = isSamePlace(focus, before.focus) && layoutMode === before.layoutMode;
    if (!isInPlace || !isSameMusic(song, before.song)) windowStore.getState().scrollToAddress?.(focus);
  }, [focus, song, layoutMode]);
}
