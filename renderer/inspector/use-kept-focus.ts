import { type FocusEventHandler, useLayoutEffect, useRef } from "react";
import { tabStopsIn } from "../editing/index.ts";

interface FocusHandlers {
  onFocus: FocusEventHandler<HTMLElement>;
  onBlur: () => void;
}

/**
 * Some controls go away when they are used: the button that removes the last entry of a list, say. The one before it
 * then gets the focus, so that whoever works by keyboard stays there.
 */
export function useKeptFocus(): FocusHandlers {
  /** The control that has the focus, and all before it. */
  const stops = useRef<readonly HTMLElement[]>([]);
  useLayoutEffect(() => {
    if (stops.current.at(-1)?.isConnected === false)
      stops.current.findLast((control) => control.isConnected)?.focus();
  });
  return {
    onFocus: ({ currentTarget: panel, target }) => {
      const all = tabStopsIn(panel);
      stops.current = all.slice(0, all.indexOf(target) + 1);
    },
    // A control that goes away is not blurred first.
    onBlur: () => {
      stops.current = [];
    },
  };
}
