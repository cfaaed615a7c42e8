import { type RefObject, useEffect } from "react";
import { isComposing } from "../../controls/index.ts";
import { audioDialStore } from "./audio-dial-store.ts";

/**
 * Lets Tab lead into the open dial, and closes it with Escape or a press beside it. What had the focus before the
 * dial has it again afterwards.
 */
export function useKeysOfDial(frame: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    const dial = frame.current;
    if (!isActive || !dial) return;
    let before: Element | null = null;
    const hasFocus = () => dial.contains(document.activeElement);
    const answerKey = (event: KeyboardEvent) => {
      if (isComposing(event)) return;
      if (event.key === "Escape") audioDialStore.close();
      else if (event.key === "Tab" && !hasFocus()) {
        before = document.activeElement;
        const slots = [...dial.querySelectorAll<HTMLElement>(".dial-slot")];
        slots.at(event.shiftKey ? -1 : 0)?.focus();
      } else return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const answerPress = ({ target }: PointerEvent) => {
      if (!dial.contains(target as Node)) audioDialStore.close();
    };
    // Before everything else that listens to keys.
    window.addEventListener("keydown", answerKey, true);
    window.addEventListener("pointerdown", answerPress, true);
    return () => {
      window.removeEventListener("keydown", answerKey, true);
      window.removeEventListener("pointerdown", answerPress, true);
      if (!hasFocus()) return;
      if (before instanceof HTMLElement && before.isConnected) before.focus();
      else (document.activeElement as HTMLElement).blur();
    };
  }, [frame, isActive]);
}
