import { useEffect, useEffectEvent } from "react";
import { isComposing } from "../../controls/index.ts";

/** The open dialogs, the topmost last. */
const open: symbol[] = [];

/**
 * Answers Escape for one dialog: only while no other dialog stands on it, and only when nothing else,
 * a list or a field within it, had a use for the key.
 */
export function useEscape(onEscape: () => void): void {
  const handleKeyDown = useEffectEvent((event: KeyboardEvent, dialog: symbol) => {
    if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
    if (open.at(-1) !== dialog) return;
    event.preventDefault();
    onEscape();
  });
  useEffect(() => {
    const dialog = Symbol("dialog");
    const listener = (event: KeyboardEvent) => handleKeyDown(event, dialog);
    open.push(dialog);
    window.addEventListener("keydown", listener);
    return () => {
      open.splice(open.indexOf(dialog), 1);
      window.removeEventListener("keydown", listener);
    };
  }, []);
}
