import { FloatingFocusManager, type FloatingFocusManagerProps } from "@floating-ui/react";
import { useLayoutEffect, useState } from "react";
import { placeToReturn } from "./focus.ts";
import { forgetPlace } from "./kept-focus.ts";

/**
 * Gives the keyboard to what floats, and afterwards back to the control that had it. When none had, the keys write in
 * the score again.
 */
export function FloatingFocus({ returnFocus = true, ...props }: FloatingFocusManagerProps) {
  // Read before anything within takes the focus.
  const [returnTo] = useState(placeToReturn);
  useLayoutEffect(() => {
    if (!returnFocus) forgetPlace();
  }, [returnFocus]);
  return <FloatingFocusManager returnFocus={returnFocus && returnTo.current ? returnTo : false} {...props} />;
}
