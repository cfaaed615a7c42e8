import { type FloatingContext, useDismiss } from "@floating-ui/react";
import { useEffect, useEffectEvent } from "react";

/** The user looks elsewhere: at another window, or at the menu bar, which leaves the focus where it is. */
const LEAVING = ["blur", "shell:menu"];

/** Closes an open list or menu on Escape, on a press beside it, and when the user leaves the page. */
export function useListDismiss(context: FloatingContext) {
  const close = useEffectEvent(() => context.onOpenChange(false));
  useEffect(() => {
    const leave = () => close();
    for (const type of LEAVING) window.addEventListener(type, leave);
    return () => {
      for (const type of LEAVING) window.removeEventListener(type, leave);
    };
  }, []);
  return useDismiss(context);
}
