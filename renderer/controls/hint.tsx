import { autoUpdate, FloatingPortal, type Placement, useDismiss, useFloating } from "@floating-ui/react";
import { type ReactNode, useEffect, useLayoutEffect } from "react";
import { besidePlacement } from "./placement.ts";

interface HintProps {
  anchor: Element;
  placement: Placement;
  /** The next key or press closes it. */
  onClose: () => void;
  /** It tells what went wrong, and is read out at once. */
  isAlert?: boolean;
  children: ReactNode;
}

/** What floats beside an element and says something of it. */
export function Hint({ anchor, placement, onClose, isAlert = false, children }: HintProps) {
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange: onClose,
    elements: { reference: anchor },
    placement,
    middleware: besidePlacement(6, 6),
    whileElementsMounted: autoUpdate,
  });
  // The child may have become another element, which the pointer has not entered.
  useLayoutEffect(() => {
    if (!anchor.isConnected) onClose();
  });
  useEffect(() => {
    window.addEventListener("keydown", onClose, true);
    return () => window.removeEventListener("keydown", onClose, true);
  });
  // The key that hides a hint also reaches whatever it was meant for.
  useDismiss(context, { bubbles: { escapeKey: true } });
  return (
    <FloatingPortal>
      <div
        ref={refs.setFloating}
        role={isAlert ? "alert" : "tooltip"}
        className="tooltip"
        style={floatingStyles}
      >
        {children}
      </div>
    </FloatingPortal>
  );
}
