import { type RefObject, useEffect, useEffectEvent } from "react";

/**
 * Calls `turn` with +1 for a wheel turn away from the user and −1 towards them, while the element has the
 * focus. Without the focus the wheel goes on scrolling the panel.
 */
export function useFocusedWheel(ref: RefObject<HTMLElement | null>, turn: (direction: 1 | -1) => void): void {
  const handleWheel = useEffectEvent((event: WheelEvent) => {
    if (document.activeElement !== ref.current || event.deltaY === 0) return;
    event.preventDefault();
    turn(event.deltaY < 0 ? 1 : -1);
  });
  useEffect(() => {
    const element = ref.current;
    const listener = (event: WheelEvent) => handleWheel(event);
    // React listens passively, and then the panel would scroll along.
    element?.addEventListener("wheel", listener, { passive: false });
    return () => element?.removeEventListener("wheel", listener);
  }, [ref]);
}
