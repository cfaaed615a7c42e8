import { tabsOverlayGeometry } from "@quavrelle/view";
import { useMemo, useRef } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { playbackStore } from "../editing/index.ts";
import { useT } from "../i18n/index.ts";
import { formatBarFillDeltaBadge } from "./bar-fill-badge.ts";
import { OverlayMarks } from "./overlay-marks.tsx";
import type { TabsRendererProps } from "./props.ts";
import { useScoreHandles } from "./use-score-handles.ts";
import { useScorePointer } from "./use-score-pointer.ts";
import { useTabView } from "./use-tab-view.ts";

/** The open song, with the editor's cursor and marks on it. */
export function TabsRenderer(props: TabsRendererProps) {
  const { selection, showBarFillMarks, showSystemBreakMarks, fretBuffer } = props;
  const host = useRef<HTMLDivElement>(null);
  const playbackCursor = useRef<HTMLDivElement>(null);
  // As engraved: after an edit the song in the properties is a moment ahead.
  const { view, song, document } = useTabView(host, props);
  useScoreHandles(view, playbackCursor, props);
  const handlers = useScorePointer(view, props);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  const translator = useT();

  const marks = useMemo(
    () =>
      tabsOverlayGeometry(document, {
        song,
        selection,
        showBarFillMarks,
        showSystemBreakMarks,
        describeDelta: (deltaTicks) => formatBarFillDeltaBadge(translator, deltaTicks),
      }),
    [document, song, selection, showBarFillMarks, showSystemBreakMarks, translator],
  );

  return (
    <div ref={host} className="score-surface" data-renderer="tabs" {...handlers}>
      {view &&
        createPortal(
          <OverlayMarks
            marks={marks}
            isPlaying={isPlaying}
            fretBuffer={fretBuffer}
            playbackCursor={playbackCursor}
          />,
          view.overlay,
        )}
    </div>
  );
}
