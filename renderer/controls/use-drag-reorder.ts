import { type PointerEvent as ReactPointerEvent, useEffect, useId, useRef, useState } from "react";
import { isDragged } from "./presses.ts";

/** A press on these works the control and never drags the entry. */
const CONTROLS = "button, input, select, textarea, a, [role=slider], [role=switch], [role=listbox]";

export interface DragReorder {
  /** Spread these on the entry's element. */
  dragProps: (index: number) => {
    "data-reorder-group": string;
    "data-reorder-index": number;
    onPointerDown: (event: ReactPointerEvent) => void;
  };
  dragIndex: number | null;
  overIndex: number | null;
}

/**
 * Lets the entries of one list be dragged to another place. `onMove` gets the dragged entry's index and the
 * index of the entry it was dropped on, once for each drag that ends elsewhere; the caller moves the entry.
 */
export function useDragReorder(onMove: (from: number, to: number) => void): DragReorder {
  const group = useId();
  const [dragIndex, setDragIndex] = useState<number | null>(null);
  const [overIndex, setOverIndex] = useState<number | null>(null);
  const stopTracking = useRef(() => {});
  const move = useRef(onMove);
  useEffect(() => {
    move.current = onMove;
  });
  useEffect(() => () => stopTracking.current(), []);

  function startTracking(press: ReactPointerEvent, from: number) {
    if (press.button !== 0 || (press.target as Element).closest(CONTROLS)) return;
    stopTracking.current();
    let isDragging = false;
    let over = from;

    function track(event: PointerEvent) {
      if (event.pointerId !== press.pointerId) return;
      if (!isDragging && !isDragged(press, event)) return;
      isDragging = true;
      over = entryAt(event.clientX, event.clientY, group) ?? from;
      setDragIndex(from);
      setOverIndex(over);
    }
    function stop() {
      window.removeEventListener("pointermove", track);
      window.removeEventListener("pointerup", drop);
      window.removeEventListener("pointercancel", stop);
      stopTracking.current = () => {};
      setDragIndex(null);
      setOverIndex(null);
    }
    function drop(event: PointerEvent) {
      if (event.pointerId !== press.pointerId) return;
      stop();
      if (!isDragging || over === from) return;
      swallowNextClick();
      move.current(from, over);
    }

    window.addEventListener("pointermove", track);
    window.addEventListener("pointerup", drop);
    window.addEventListener("pointercancel", stop);
    stopTracking.current = stop;
  }

  return {
    dragProps: (index) => ({
      "data-reorder-group": group,
      "data-reorder-index": index,
      onPointerDown: (event) => startTracking(event, index),
    }),
    dragIndex,
    overIndex,
  };
}

/** The index of the group's entry at a point of the window, or null outside the list. */
function entryAt(x: number, y: number, group: string): number | null {
  const entry = document
    .elementFromPoint(x, y)
    ?.closest<HTMLElement>(`[data-reorder-group="${CSS.escape(group)}"]`);
  const index = Number(entry?.dataset.reorderIndex ?? Number.NaN);
  return Number.isInteger(index) ? index : null;
}

/** The release that ends a drag also clicks, and that click is meant for nothing. */
function swallowNextClick() {
  const swallow = (event: MouseEvent) => event.stopPropagation();
  window.addEventListener("click", swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener("click", swallow, { capture: true }));
}
