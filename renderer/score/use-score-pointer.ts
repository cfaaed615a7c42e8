import {
  type CursorPosition,
  editableHitString,
  endOfSelection,
  type Selection,
  type SongModel,
  selectionContainsPosition,
} from "@quavrelle/model";
import { isInsideScoreContent, type TabView } from "@quavrelle/view";
import {
  type MouseEvent,
  type MouseEventHandler,
  type PointerEvent,
  type PointerEventHandler,
  useEffect,
  useEffectEvent,
  useRef,
} from "react";
import { backToScore } from "../controls/index.ts";

/** What the pointer works on, and what comes of it. */
export interface ScorePointerProps {
  readonly song: SongModel;
  readonly selection: Selection;
  /** Moves the focus to the position; the anchor stays when `extend` is true. */
  readonly onPointerSelect: (position: CursorPosition, extend: boolean) => void;
  /** Opens the score's menu at the pointer; the selection stands there already. */
  readonly onContextMenuAt?: (event: MouseEvent) => void;
}

/** Turns clicks, drags and the menu button into places in the song. */
export function useScorePointer(view: TabView | null, props: ScorePointerProps): PointerHandlers {
  const { song, selection, onPointerSelect, onContextMenuAt } = props;
  const { anchor, focus } = selection;
  const endDrag = useRef(() => {});
  useEffect(() => () => endDrag.current(), []);

  const handlePointerDown = (event: PointerEvent) => {
    if (event.button !== 0 || isOnScrollBar(view, event)) return;
    event.preventDefault();
    backToScore();
    const position = isOnMusic(event) && (event.shiftKey ? endAt : placeAt)(event);
    if (!position) return;
    onPointerSelect(position, event.shiftKey);
    endDrag.current();
    endDrag.current = followDrag(event, dragTo);
  };

  const dragTo = useEffectEvent((point: Point) => {
    const position = endAt(point);
    if (position) onPointerSelect(position, true);
    return scrollFromEdge(view, point);
  });

  const handleContextMenu = (event: MouseEvent) => {
    const position = isOnMusic(event) && !isOnScrollBar(view, event) ? placeAt(event) : null;
    if (!position) return;
    event.preventDefault();
    // All that lies in the frame of a selection is within it, whatever voice it belongs to.
    const inVoice = hitTest(event, focus.voiceIndex) ?? position;
    if (!selectionContainsPosition(selection, inVoice)) onPointerSelect(position, false);
    onContextMenuAt?.(event);
  };

  const isOnMusic = ({ clientY }: Point): boolean => {
    if (!view?.document) return false;
    const { container } = view;
    return isInsideScoreContent(
      view.document,
      clientY - container.getBoundingClientRect().top + container.scrollTop,
    );
  };

  const hitTest = ({ clientX, clientY }: Point, preferredVoice: number, onlyTrack?: number) =>
    view?.hitTest(clientX, clientY, {
      preferredString: focus.string,
      preferredVoice,
      ...(onlyTrack !== undefined && { onlyTrack }),
    });

  /** The note that is pointed at, in whatever voice; beside all notes the nearest place in the voice at hand. */
  const placeAt = (point: Point): CursorPosition | null => {
    const note = view?.noteAt(point.clientX, point.clientY, focus.voiceIndex);
    const hit = note ?? hitTest(point, focus.voiceIndex);
    return hit ? editableHitString(song, hit, focus) : null;
  };

  /** The nearest place to which the selection can be extended: it stays in its track and voice. */
  const endAt = (point: Point): CursorPosition | null => {
    const hit = hitTest(point, anchor.voiceIndex, anchor.trackIndex);
    return hit ? endOfSelection(song, anchor, editableHitString(song, hit, focus)) : null;
  };

  return { onPointerDown: handlePointerDown, onContextMenu: handleContextMenu };
}

interface PointerHandlers {
  readonly onPointerDown: PointerEventHandler;
  readonly onContextMenu: MouseEventHandler;
}

type Point = Pick<MouseEvent, "clientX" | "clientY">;

/**
 * Calls `dragTo` with every place of the pointer until it is released, and again and again while it stays at a place
 * for which `dragTo` gives true. Gives the function that ends this early.
 */
function followDrag({ pointerId }: PointerEvent, dragTo: (point: Point) => boolean): () => void {
  let scrolling: ReturnType<typeof setInterval> | undefined;
  const move = (event: globalThis.PointerEvent) => {
    if (event.pointerId !== pointerId) return;
    clearInterval(scrolling);
    if (dragTo(event)) scrolling = setInterval(() => dragTo(event), SCROLL_INTERVAL);
  };
  const end = () => {
    clearInterval(scrolling);
    window.removeEventListener("pointermove", move);
    window.removeEventListener("pointerup", end);
    window.removeEventListener("pointercancel", end);
  };
  window.addEventListener("pointermove", move);
  window.addEventListener("pointerup", end);
  window.addEventListener("pointercancel", end);
  return end;
}

/** Scrolls a step to where the point lies; false when it doesn't lie at an edge. */
function scrollFromEdge(view: TabView | null, { clientX, clientY }: Point): boolean {
  if (!view) return false;
  const { left, right, top, bottom } = view.container.getBoundingClientRect();
  const stepTo = (point: number, start: number, end: number) =>
    point < start + EDGE ? -SCROLL_STEP : point > end - EDGE ? SCROLL_STEP : 0;
  const [x, y] = [stepTo(clientX, left, right), stepTo(clientY, top, bottom)];
  view.container.scrollBy(x, y);
  return x !== 0 || y !== 0;
}

/** So near to the edge of the view a drag scrolls on, by these steps. Pixels, and milliseconds for each. */
const EDGE = 12;
const SCROLL_STEP = 40;
const SCROLL_INTERVAL = 100;

/** Whoever scrolls by hand keeps the selection. */
function isOnScrollBar(view: TabView | null, { clientX, clientY }: MouseEvent): boolean {
  if (!view) return false;
  const { left, top } = view.container.getBoundingClientRect();
  return clientX >= left + view.container.clientWidth || clientY >= top + view.container.clientHeight;
}
