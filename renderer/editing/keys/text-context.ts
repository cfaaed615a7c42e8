import { regionOf } from "./regions.ts";

/** Whether keys typed at the target are for a text field or a list, not for the score. */
export function isTextContext(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return target.type !== "checkbox" && target.type !== "radio";
  return (
    target instanceof HTMLTextAreaElement ||
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLElement && target.isContentEditable)
  );
}

/** Lets the field that is being typed in hand over its text, as leaving it does. It keeps the focus. */
export function commitFocusedField(): void {
  const { activeElement } = document;
  if (!(activeElement instanceof HTMLElement) || !isTextContext(activeElement)) return;
  activeElement.blur();
  activeElement.focus();
}

/**
 * Tells when a field beside the score begins to hold something that it has not handed over, and when it no longer
 * does. Gives the function that ends this.
 */
export function observeTyping(onChange: (isTyping: boolean) => void): () => void {
  const begin = ({ target }: Event) => {
    if (target instanceof Element && regionOf(target) && isTextContext(target)) onChange(true);
  };
  const end = () => onChange(false);
  window.addEventListener("input", begin);
  window.addEventListener("focusout", end);
  return () => {
    window.removeEventListener("input", begin);
    window.removeEventListener("focusout", end);
  };
}
