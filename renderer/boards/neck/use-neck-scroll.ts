import { type MouseEvent, type PointerEvent, useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { clampScroll, type FretboardGeometry, scrollToShow } from "./geometry.ts";

/** A press that moves further than this scrolls the neck instead of clicking on it. */
const DRAG_THRESHOLD = 4;

interface NeckScrollOptions {
  readonly geometry: FretboardGeometry;
  readonly isPlaying: boolean;
  /** Whether the neck can be dragged. */
  readonly interactive: boolean;
  /** The fret to keep in view while nothing plays. */
  readonly targetFret: number | null;
}

/**
 * Which part of a long neck is seen. The user moves it by wheel and by dragging while nothing plays; playback
 * moves it through `scrollTo`. It never draws the neck anew: only the layer's transform changes.
 */
export function useNeckScroll({ geometry, isPlaying, interactive, targetFret }: NeckScrollOptions) {
  const board = useRef<SVGSVGElement>(null);
  const layer = useRef<SVGGElement>(null);
  const position = useRef(0);
  const press = useRef<{ readonly x: number; readonly scroll: number; isDrag: boolean } | null>(null);
  const canScroll = geometry.maxScrollX > 0.5 && !isPlaying;
  const canDrag = canScroll && interactive;

  const scrollTo = useCallback(
    (x: number) => {
      position.current = clampScroll(geometry, x);
      layer.current?.setAttribute("transform", `translate(${(-position.current).toFixed(2)} 0)`);
    },
    [geometry],
  );

  useLayoutEffect(() => {
    if (isPlaying) return;
    const current = position.current;
    scrollTo(targetFret === null ? current : scrollToShow(geometry, current, targetFret, targetFret));
  }, [geometry, isPlaying, targetFret, scrollTo]);

  // Listeners that React adds for the wheel cannot keep the panel from scrolling too.
  useEffect(() => {
    const element = board.current;
    if (!element || !canScroll) return;
    const roll = (event: WheelEvent) => {
      event.preventDefault();
      scrollTo(position.current + (event.deltaX || event.deltaY));
    };
    element.addEventListener("wheel", roll, { passive: false });
    return () => element.removeEventListener("wheel", roll);
  }, [canScroll, scrollTo]);

  const startPress = (event: PointerEvent) => {
    press.current =
      canDrag && event.button === 0 ? { x: event.clientX, scroll: position.current, isDrag: false } : null;
  };
  const drag = (event: PointerEvent<Element>) => {
    const from = press.current;
    if (!from || !(event.buttons & 1)) return;
    const distance = event.clientX - from.x;
    if (!from.isDrag) {
      if (Math.abs(distance) <= DRAG_THRESHOLD) return;
      from.isDrag = true;
      event.currentTarget.setPointerCapture(event.pointerId);
    }
    scrollTo(from.scroll - distance);
  };
  const swallowClickOfDrag = (event: MouseEvent) => {
    if (press.current?.isDrag) event.stopPropagation();
    press.current = null;
  };

  return {
    board,
    layer,
    position,
    scrollTo,
    canDrag,
    boardProps: { onPointerDown: startPress, onPointerMove: drag, onClickCapture: swallowClickOfDrag },
  };
}
