import { comboFromEvent, focusedElement, listen } from "../controls/index.ts";
import type { End } from "../state/index.ts";

/**
 * The wheel moves what can be moved only sideways: the score in one long line, the pedals, the piano keys. Gives the
 * function that ends this.
 */
export function rollSideways(): () => void {
  const roll = ({ target, deltaX, deltaY, ctrlKey, shiftKey, defaultPrevented }: WheelEvent) => {
    if (defaultPrevented || ctrlKey || shiftKey || deltaX !== 0) return;
    const boxes = boxesAround(target as Element);
    const strip = boxes.find(scrollsAcross);
    if (strip && !boxes.some(scrollsDown)) strip.scrollLeft += deltaY;
  };
  window.addEventListener("wheel", roll, { passive: true });
  return () => window.removeEventListener("wheel", roll);
}

/**
 * Page Up and Page Down move what was clicked last, as in any page, although the score has the focus again; without a
 * click the score.
 */
export function turnPages(): readonly End[] {
  let clicked: Element | null = null;
  const turn = (event: KeyboardEvent) => {
    const direction = { PageUp: -1, PageDown: 1 }[comboFromEvent(event)];
    if (!direction || event.defaultPrevented || focusedElement()) return;
    const music = document.querySelector(".score-surface canvas");
    const box = [clicked, music].flatMap(boxesAround).find(scrollsDown);
    if (!box) return;
    event.preventDefault();
    box.scrollBy(0, direction * box.clientHeight * PAGE);
  };
  const remember = ({ target }: PointerEvent) => {
    clicked = target as Element;
  };
  return [listen({ keydown: turn }), listen({ pointerdown: remember }, { capture: true })];
}

/** Of the height: some of what was read stays in view. */
const PAGE = 0.875;

/** The element and all that it stands in, from the inside out. */
function boxesAround(element: Element | null): readonly Element[] {
  const boxes: Element[] = [];
  for (let box: Element | null = element; box; box = box.parentElement) boxes.push(box);
  return boxes;
}

const scrollsAcross = (box: Element): boolean =>
  box.scrollWidth > box.clientWidth && isScroller(getComputedStyle(box).overflowX);

const scrollsDown = (box: Element): boolean =>
  box.scrollHeight > box.clientHeight && isScroller(getComputedStyle(box).overflowY);

const isScroller = (overflow: string): boolean => overflow === "auto" || overflow === "scroll";
