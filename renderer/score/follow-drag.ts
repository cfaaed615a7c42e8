import type { TabView } from "@quavrelle/view";
import { isDragged } from "../controls/index.ts";

/** A point of the window. */
export type Point = Pick<MouseEvent, "clientX" | "clientY">;

/**
 * Calls `dragTo` with every place of the pointer until it is released, once the press has become a drag, and `onEnd` in any
 * case. While the drag stays at an edge of the view, the music moves on evenly, and what comes under the pointer counts as
 * well. Gives the function that ends this early.
 */
export function followDrag(
  view: TabView,
  press: Point & Pick<PointerEvent, "pointerId">,
  dragTo: (point: Point) => void,
  onEnd: () => void,
): () => void {
  let pointer: Point | null = null;
  const move = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId || (!pointer && !isDragged(press, event))) return;
    pointer = event;
    dragTo(event);
  };

  let before = performance.now();
  /** What is left of whole pixels: between them, the lines of the staves would flicker. */
  let rest = { x: 0, y: 0 };
  const moveOn = (now: number) => {
    const seconds = (now - before) / 1000;
    before = now;
    picture = requestAnimationFrame(moveOn);
    if (!pointer) return;
    const speed = speedAt(view, pointer);
    const [x, y] = [rest.x + speed.x * seconds, rest.y + speed.y * seconds];
    rest = { x: x % 1, y: y % 1 };
    if (Math.trunc(x) === 0 && Math.trunc(y) === 0) return;
    view.container.scrollBy(Math.trunc(x), Math.trunc(y));
    dragTo(pointer);
  };
  let picture = requestAnimationFrame(moveOn);

  const stop = () => {
    cancelAnimationFrame(picture);
    window.removeEventListener("pointermove", move);
    window.removeEventListener("pointerup", end);
    window.removeEventListener("pointercancel", end);
  };
  const end = () => {
    stop();
    onEnd();
  };
  window.addEventListener("pointermove", move);
  window.addEventListener("pointerup", end);
  window.addEventListener("pointercancel", end);
  return stop;
}

/** How fast the music moves on under a point, in pixels for each second: about a system, and nothing off the edges. */
function speedAt({ container, document }: TabView, { clientX, clientY }: Point): { x: number; y: number } {
  const { left, right, top, bottom } = container.getBoundingClientRect();
  const directionAt = (point: number, start: number, end: number) =>
    Number(point > end - EDGE) - Number(point < start + EDGE);
  const { documentSize, systems } = document ?? {};
  const systemHeight = documentSize && systems ? documentSize.height / Math.max(1, systems.length) : 0;
  return {
    x: directionAt(clientX, left, right) * SPEED_ASIDE,
    y: directionAt(clientY, top, bottom) * systemHeight,
  };
}

/** So near to the edge of the view a drag moves the music on. Pixels. */
const EDGE = 12;

const SPEED_ASIDE = 400;
