import { createTabsSequenceVisual, systemDocumentRect, type TabView } from "@quavrelle/view";
import { type RefObject, useEffectEvent, useLayoutEffect } from "react";
import type { TabsRendererProps } from "./props.ts";

/** Hands the editor what it steers the score with while the view stands, and takes it back afterwards. */
export function useScoreHandles(
  view: TabView | null,
  playbackCursor: RefObject<HTMLElement | null>,
  props: TabsRendererProps,
): void {
  const handOver = useEffectEvent((from: TabView | null, cursor: HTMLElement | null) => {
    props.onVisualChange?.(from && cursor && visualOf(from, cursor));
    props.onScrollToAddressChange?.(from && ((address) => from.scrollToAddress(address)));
    props.onGeometryProbeChange?.(
      from && { systemRectForBar: (barIndex) => systemWindowRect(from, barIndex) },
    );
  });

  useLayoutEffect(() => {
    if (!view) return;
    handOver(view, playbackCursor.current);
    return () => handOver(null, null);
  }, [view, playbackCursor]);
}

const visualOf = (view: TabView, cursor: HTMLElement) =>
  createTabsSequenceVisual(view, {
    show: (x, y, height) => {
      cursor.style.transform = `translate(${x}px, ${y}px)`;
      cursor.style.height = `${height}px`;
    },
  });

function systemWindowRect(view: TabView, barIndex: number) {
  const rect = view.document && systemDocumentRect(view.document, barIndex);
  const { left, top } = view.overlay.getBoundingClientRect();
  return rect && { ...rect, x: rect.x + left, y: rect.y + top };
}
