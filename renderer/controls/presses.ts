import { listen } from "./focus.ts";

/* What a press of the pointer means where the hand slips or clicks twice. */

/** Whether the pointer has moved so far since a press that a drag is meant, and no click. */
export const isDragged = (press: PointOfWindow, { clientX, clientY }: PointOfWindow): boolean =>
  Math.max(Math.abs(clientX - press.clientX), Math.abs(clientY - press.clientY)) >= THRESHOLD;

type PointOfWindow = Pick<MouseEvent, "clientX" | "clientY">;

/** Pixels on either axis. */
const THRESHOLD = 4;

/** Whether a press is the second half of a double click. */
export const isSecondPress = (first: Press, press: Press): boolean =>
  press.button === first.button &&
  press.timeStamp - first.timeStamp < DOUBLE_CLICK_MS &&
  !isDragged(first, press);

type Press = Pick<PointerEvent, "button" | "timeStamp"> & PointOfWindow;

const DOUBLE_CLICK_MS = 500;

/**
 * The second half of a double click does nothing where the first has opened or closed a dialog or the panel under the score, or
 * left the start screen: it was meant for that, and would close the dialog again or change what has come into its place. Gives
 * the function that ends this.
 */
export function endDoubleClicks(): () => void {
  let last: PointerEvent | null = null;
  let lastPlace: Element | null = null;
  let isSpent = false;
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  // One that a key has made comes without a press.
  const swallowClick = (event: MouseEvent) => {
    if (isSpent && event.detail > 0) swallow(event);
  };
  return listen(
    {
      pointerdown: (event) => {
        const place = (event.target as Element).closest(PLACES);
        isSpent = last !== null && isSecondPress(last, event) && place !== lastPlace;
        last = event;
        lastPlace = place;
        if (isSpent) swallow(event);
      },
      click: swallowClick,
      dblclick: swallowClick,
    },
    { capture: true },
  );
}

/** What a click opens or closes; all else is one place. */
const PLACES = ".dialog-backdrop, .welcome, .bottom-panel.is-open";
