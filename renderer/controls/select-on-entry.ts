import type { FocusEvent, MouseEvent } from "react";

/**
 * For the input of a number: whoever enters it, by a click or by keys, replaces the number by typing. A second click
 * sets the caret.
 */
export const selectOnEntry = {
  onFocus: ({ currentTarget }: FocusEvent<HTMLInputElement>) => currentTarget.select(),
  onMouseDown: (event: MouseEvent<HTMLInputElement>) => {
    if (event.button !== 0 || document.activeElement === event.currentTarget) return;
    // The browser would set the caret.
    event.preventDefault();
    event.currentTarget.focus();
  },
};
