import type { CursorPosition, Selection, SongModel } from "@quavrelle/model";
import type { MouseEvent } from "react";
import type { LayoutMode } from "../state/index.ts";

export interface TabsRendererProps {
  readonly song: SongModel;
  /** Changes with the open document, not with its edits. */
  readonly documentInstance: number;
  readonly visibleTracks: "all" | readonly number[];
  readonly displayScale: number;
  readonly layoutMode: LayoutMode;
  readonly selection: Selection;
  /** Moves the focus to the position; the anchor stays when `extend` is true. */
  readonly onPointerSelect: (position: CursorPosition, extend: boolean) => void;
  /** Opens the score's menu at the pointer; the selection stands there already. */
  readonly onContextMenuAt?: (event: MouseEvent) => void;
  /** The digits typed so far for a fret. */
  readonly fretBuffer: string | null;
  readonly showBarFillMarks: boolean;
  readonly showSystemBreakMarks: boolean;
}
