/*
 * Connects the score view to the stores in both directions. Song, selection, view settings and
 * playing state go down as properties; what the view finds out while drawing comes back through
 * callbacks into windowStore. There the scroll function serves useCursorInView, the geometry probe
 * serves the workspace, and the place of a right click opens the score menu.
 */
import type { UnsupportedItem } from "@quavrelle/engrave";
import { isSameValue } from "@quavrelle/model";
import type { MouseEvent } from "react";
import { useStore } from "zustand";
import { documentViewStore, playbackStore, scoreStore, scoreViewTracks } from "../../editing/index.ts";
import { TabsRenderer } from "../../score/index.ts";
import { uiSettingsStore } from "../../settings/index.ts";
import { selectFromPointer } from "../cursor.ts";
import { windowStore } from "../window-store.ts";
import { useCursorInView } from "./use-cursor-in-view.ts";

/** The score view, at work on the open song. */
export function Score() {
  const model = useStore(scoreStore, (state) => state.model);
  const documentInstance = useStore(scoreStore, (state) => state.documentInstance);
  const selection = useStore(scoreStore, (state) => state.selection);
  const scoreViewMode = useStore(documentViewStore, (state) => state.scoreViewMode);
  const displayScale = useStore(uiSettingsStore, (state) => state.displayScale);
  const layoutMode = useStore(uiSettingsStore, (state) => state.layoutMode);
  const showBarFillMarks = useStore(uiSettingsStore, (state) => state.showBarFillMarks);
  const showSystemBreakMarks = useStore(uiSettingsStore, (state) => state.showSystemBreakMarks);
  const fretBuffer = useStore(windowStore, (state) => state.fretBuffer);
  const isPlaying = useStore(playbackStore, (state) => state.isPlaying);
  // React runs the layout effects of children before those of their parent, so those of
  // TabsRenderer come before the scrolling that this hook does. Calling the hook higher up in the
  // tree would keep that order, in a child beside the view it would not be certain.
  useCursorInView(selection.focus, model, layoutMode);
  return (
    <main className={isPlaying ? "score is-playing" : "score"}>
      <TabsRenderer
        song={model}
        documentInstance={documentInstance}
        visibleTracks={scoreViewTracks(model, scoreViewMode, selection.focus.trackIndex)}
        displayScale={displayScale}
        layoutMode={layoutMode}
        selection={selection}
        fretBuffer={fretBuffer}
        showBarFillMarks={showBarFillMarks}
        showSystemBreakMarks={showSystemBreakMarks}
        onPointerSelect={selectFromPointer}
        onContextMenuAt={openScoreMenu}
        onUnsupportedChange={tellUnsupported}
        onVisualChange={(scoreVisual) => windowStore.setState({ scoreVisual })}
        onScrollToAddressChange={(scrollToAddress) => windowStore.setState({ scrollToAddress })}
        onGeometryProbeChange={(geometryProbe) => windowStore.setState({ geometryProbe })}
      />
    </main>
  );
}

/**
 * Client coordinates, measured from the window's edge, as are those that the menu key stores from
 * getBoundingClientRect.
 */
const openScoreMenu = ({ clientX, clientY }: MouseEvent): void =>
  windowStore.setState({ scoreMenuAt: { x: clientX, y: clientY } });

/** The panels that list them are drawn anew only for another list. */
function tellUnsupported(unsupported: readonly UnsupportedItem[]): void {
  // Compared by content, since a new array with equal items would otherwise count as a change for
  // each subscriber to the list.
  if (!isSameValue(unsupported, windowStore.getState().unsupported)) windowStore.setState({ unsupported });
}
