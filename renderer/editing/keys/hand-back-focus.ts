import { backToScore, regionOf } from "./regions.ts";
import { isTextContext } from "./text-context.ts";

/**
 * After a click the keys write again: a control that gets the focus by the pointer hands it back to the score. Text
 * fields keep it, and so does everything in dialogs, menus and lists. Gives the function that ends this.
 */
export function handBackFocus(): () => void {
  let isPointerInUse = false;
  const handBack = () => {
    const { activeElement } = document;
    if (regionOf(activeElement) && !isTextContext(activeElement)) backToScore();
  };
  const listeners = {
    keydown: () => {
      isPointerInUse = false;
    },
    pointerdown: () => {
      isPointerInUse = true;
      handBack();
    },
    // Also when a list closes that the pointer chose from.
    focusin: () => {
      if (isPointerInUse) handBack();
    },
  };
  for (const [type, listener] of Object.entries(listeners)) window.addEventListener(type, listener, true);
  return () => {
    for (const [type, listener] of Object.entries(listeners))
      window.removeEventListener(type, listener, true);
  };
}
