import { useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { isComposing } from "../../controls/index.ts";
import { dialogStore, standOver } from "./dialog-store.ts";

/**
 * Counts a dialog among those that stand, and answers Escape for it: only while no other dialog stands on it,
 * and only when nothing else, a list or a field within it, had a use for the key.
 */
export function useEscape(onEscape: () => void): void {
  const [dialog] = useState(() => Symbol("dialog"));
  const answerEscape = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
    if (dialogStore.getState().standing.at(-1) !== dialog) return;
    event.preventDefault();
    onEscape();
  });
  useLayoutEffect(() => standOver(dialog), [dialog]);
  useEffect(() => {
    const listener = (event: KeyboardEvent) => answerEscape(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
