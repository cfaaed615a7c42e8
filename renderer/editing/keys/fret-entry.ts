import { MAX_FRET } from "@quavrelle/model";

/** How long a digit waits for a second one. */
const SECOND_DIGIT_MS = 600;

export interface FretEntry {
  /** A digit from 0 to 9. */
  type(digit: string): void;
  /** Ends the number: the next digit starts a new one. */
  clear(): void;
}

/**
 * Makes fret numbers of typed digits. The first digit counts at once, a second one within a moment
 * makes it a number of two digits if there is such a fret.
 *
 * `enter` writes a fret and tells whether it stands there now. `onPending` hears of the digit that waits
 * for a second one, and null once it no longer does.
 */
export function createFretEntry(
  enter: (fret: number) => boolean,
  onPending: (digit: string | null) => void,
): FretEntry {
  let pending = "";
  let timer: ReturnType<typeof setTimeout> | undefined;

  const clear = () => {
    clearTimeout(timer);
    if (pending === "") return;
    pending = "";
    onPending(null);
  };

  const type = (digit: string) => {
    const first = pending;
    if (first !== "" && Number(first + digit) <= MAX_FRET) {
      enter(Number(first + digit));
      clear();
      return;
    }
    const isEntered = enter(Number(digit));
    if (!isEntered && first === "") return;
    clearTimeout(timer);
    pending = digit;
    onPending(digit);
    timer = setTimeout(clear, SECOND_DIGIT_MS);
  };

  return { type, clear };
}
