import { useEffect, useState } from "react";
import { focusedElement, isTextContext, leaveField, listen, regionOf } from "./focus.ts";

/*
 * What nobody at the window has asked for waits until their hands are free: keys and presses that follow each other right
 * away were meant for what was there before.
 */

/** In milliseconds. */
export const CALM_MS = 700;

/**
 * Whether the user has paused since this appeared. What the user has asked for themselves is no surprise: then it is
 * always so.
 */
export function useCalm(isSudden = true): boolean {
  const [isCalm, setCalm] = useState(!isSudden);
  useEffect(
    () => (isCalm ? undefined : afterPause(["keydown", "pointerdown"], () => setCalm(true))),
    [isCalm],
  );
  return isCalm;
}

/**
 * Takes the keyboard from a field beside the score, and keeps the keys from the score until the user has paused, or types in
 * a dialog that is still open.
 */
export function restKeys(): void {
  // Songs are replaced without a page as well, in tests.
  if (!globalThis.window) return;
  if (regionOf(document.activeElement)) leaveField();
  const swallow = (event: KeyboardEvent) => {
    const control = focusedElement();
    if (control && (isTextContext(control) || !regionOf(control))) end();
    else event.preventDefault();
  };
  const end = listen({ keydown: swallow }, { capture: true });
  afterPause(["keydown"], end);
}

/** A mouse button is down. */
let isPressed = false;
/** Who waits until it is up. */
let waiting: readonly (() => void)[] = [];

/** Settles once no mouse button is down, and what it was pressed for is done; or when patience ends. */
export const buttonsReleased = (patienceMs: number): Promise<void> =>
  new Promise((resolve) => {
    if (!isPressed) return resolve();
    waiting = [...waiting, resolve];
    setTimeout(resolve, patienceMs);
  });

/** Keeps an eye on the buttons. Gives the function that ends this. */
export function watchButtons(): () => void {
  const look = ({ buttons }: PointerEvent) => {
    isPressed = buttons !== 0;
    if (isPressed) return;
    // Whoever was pressed hears of it after this.
    for (const settle of waiting) setTimeout(settle);
    waiting = [];
  };
  // A release over a menu of the system isn't told of: the next move shows it.
  const signs = { pointerdown: look, pointerup: look, pointercancel: look, pointermove: look };
  return listen(signs, { capture: true });
}

/** Calls back once for so long nothing of this has happened. Gives the function that calls it off. */
function afterPause(signs: readonly ("keydown" | "pointerdown")[], callBack: () => void): () => void {
  const finish = () => {
    end();
    callBack();
  };
  let timer = setTimeout(finish, CALM_MS);
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(finish, CALM_MS);
  };
  const endListening = listen(Object.fromEntries(signs.map((sign) => [sign, wait])), { capture: true });
  const end = () => {
    clearTimeout(timer);
    endListening();
  };
  return end;
}
