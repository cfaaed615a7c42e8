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

/** The element and all that it stands in, from the inside out. */
function boxesAround(element: Element): readonly Element[] {
  const boxes: Element[] = [];
  for (let box: Element | null = element; box; box = box.parentElement) boxes.push(box);
  return boxes;
}

const scrollsAcross = (box: Element): boolean =>
  box.scrollWidth > box.clientWidth && isScroller(getComputedStyle(box).overflowX);

const scrollsDown = (box: Element): boolean =>
  box.scrollHeight > box.clientHeight && isScroller(getComputedStyle(box).overflowY);

const isScroller = (overflow: string): boolean => overflow === "auto" || overflow === "scroll";
