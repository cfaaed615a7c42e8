import type { UnsupportedItem } from "@quavrelle/engrave";
import type { BeatAddress, CursorPosition, Selection, SongModel } from "@quavrelle/model";
import type { Rect } from "@quavrelle/paint";
import type { SequenceVisual } from "@quavrelle/view";
import type { MouseEvent } from "react";
import type { LayoutMode } from "../state/index.ts";

/** Answers where things stand in the window. */
export interface GeometryProbe {
  /** The system that holds the bar, in window coordinates; null when the bar is not drawn. */
  systemRectForBar(barIndex: number): Rect | null;
}

/** Each `on…Change` hands over something that lives as long as the score is shown, and then null. */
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
  /** Told after each engraving what it did not draw; an empty list when the score goes. */
  readonly onUnsupportedChange?: (items: readonly UnsupportedItem[]) => void;
  readonly onVisualChange?: (visual: SequenceVisual | null) => void;
  readonly onScrollToAddressChange?: (scroll: ((address: BeatAddress) => void) | null) => void;
  readonly onGeometryProbeChange?: (probe: GeometryProbe | null) => void;
}
