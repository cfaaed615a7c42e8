import { type CursorPosition, editableHitString, selectionContainsPosition } from "@quavrelle/model";
import { isInsideScoreContent, type TabView } from "@quavrelle/view";
import {
  type MouseEvent,
  type MouseEventHandler,
  type PointerEvent,
  type PointerEventHandler,
  useRef,
} from "react";
import type { TabsRendererProps } from "./props.ts";

interface PointerHandlers {
  readonly onPointerDown: PointerEventHandler;
  readonly onPointerMove: PointerEventHandler;
  readonly onPointerUp: PointerEventHandler;
  readonly onPointerLeave: PointerEventHandler;
  readonly onContextMenu: MouseEventHandler;
}

/** Turns clicks, drags and the menu button into places in the song. */
export function useScorePointer(view: TabView | null, props: TabsRendererProps): PointerHandlers {
  const { song, selection, onPointerSelect, onContextMenuAt } = props;
  const isDragging = useRef(false);

  const endDrag = () => {
    isDragging.current = false;
  };

  const handlePointerDown = (event: PointerEvent) => {
    if (event.button !== 0 || isOnScrollBar(view, event)) return;
    event.preventDefault();
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && focused !== document.body) focused.blur();
    const position = positionFromEvent(event);
    if (!position) return;
    isDragging.current = true;
    onPointerSelect(position, event.shiftKey);
  };

  const handlePointerMove = (event: PointerEvent) => {
    const position = isDragging.current ? positionFromEvent(event) : null;
    if (position) onPointerSelect(position, true);
  };

  const handleContextMenu = (event: MouseEvent) => {
    const position = isOnScrollBar(view, event) ? null : positionFromEvent(event);
    if (!position) return;
    event.preventDefault();
    if (!selectionContainsPosition(selection, position)) onPointerSelect(position, false);
    onContextMenuAt?.(event);
  };

  const positionFromEvent = ({ clientX, clientY }: MouseEvent): CursorPosition | null => {
    if (!view?.document) return null;
    const { container } = view;
    const y = clientY - container.getBoundingClientRect().top + container.scrollTop;
    if (!isInsideScoreContent(view.document, y)) return null;
    const { focus } = selection;
    const hit = view.hitTest(clientX, clientY, {
      preferredString: focus.string,
      preferredVoice: focus.voiceIndex,
    });
    return hit && editableHitString(song, hit, focus);
  };

  return {
    onPointerDown: handlePointerDown,
    onPointerMove: handlePointerMove,
    onPointerUp: endDrag,
    onPointerLeave: endDrag,
    onContextMenu: handleContextMenu,
  };
}

/** Whoever scrolls by hand keeps the selection. */
function isOnScrollBar(view: TabView | null, { clientX, clientY }: MouseEvent): boolean {
  if (!view) return false;
  const { left, top } = view.container.getBoundingClientRect();
  return clientX >= left + view.container.clientWidth || clientY >= top + view.container.clientHeight;
}
