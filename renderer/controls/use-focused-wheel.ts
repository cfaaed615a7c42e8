import { type RefObject, useEffect, useEffectEvent, useRef } from "react";

/**
 * Calls `turn` with +1 for a wheel turn away from the user and −1 towards them, while the element has the focus or
 * the pointer stays on it after a press. Otherwise the wheel goes on scrolling the panel.
 */
export function useFocusedWheel(ref: RefObject<HTMLElement | null>, turn: (direction: 1 | -1) => void): void {
  const isPressed = useRef(false);
  const handleWheel = useEffectEvent((event: WheelEvent) => {
    const isInUse = isPressed.current || document.activeElement === ref.current;
    if (!isInUse || event.deltaY === 0) return;
    event.preventDefault();
    turn(event.deltaY < 0 ? 1 : -1);
  });
  useEffect(() => {
    const element = ref.current;
    const listener = (event: WheelEvent) => handleWheel(event);
    // React listens passively, and then the panel would scroll along.
    element?.addEventListener("wheel", listener, { passive: false });
    const press = () => {
      isPressed.current = true;
    };
    const leave = () => {
      isPressed.current = false;
    };
    element?.addEventListener("pointerdown", press);
    element?.addEventListener("pointerleave", leave);
    return () => {
      element?.removeEventListener("wheel", listener);
      element?.removeEventListener("pointerdown", press);
      element?.removeEventListener("pointerleave", leave);
    };
  }, [ref]);
}
