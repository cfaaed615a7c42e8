/*
 * The start screen is in sight before its program is there. What the user does to it until then is done once it answers.
 */

const kept: Event[] = [];
const keep = (event: Event) => void kept.push(event);
const TYPES = ["click", "keydown"];

export function keepInput(): void {
  for (const type of TYPES) window.addEventListener(type, keep);
}

/** Does again what was kept, in the same places and order. */
export async function repeatInput(): Promise<void> {
  for (const type of TYPES) window.removeEventListener(type, keep);
  for (const event of kept.splice(0)) {
    const isClick = event instanceof MouseEvent;
    const target = isClick ? document.elementFromPoint(event.clientX, event.clientY) : document.activeElement;
    // A click of the last moment has met the program already.
    if (isClick && target === event.target) continue;
    const Kind = event.constructor as typeof Event;
    target?.dispatchEvent(new Kind(event.type, event));
    // The next one meets what this one has changed.
    await null;
  }
}
