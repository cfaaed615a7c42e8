import type { KeyboardEvent } from "react";

/** An option that is chosen already: pressed once more it does nothing. */
const CHOSEN = '[aria-pressed="true"], [role="radio"][aria-checked="true"]';

/**
 * Enter submits the form of the dialog from text fields by itself. It does so too where it has nothing else to do: on
 * the dialog's box and on a chosen option, as after a click on it.
 */
export function submitByEnter(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented) return;
  if (target !== currentTarget && !(target as Element).matches(CHOSEN)) return;
  const form = currentTarget.querySelector("form");
  if (!form) return;
  event.preventDefault();
  form.requestSubmit();
}
