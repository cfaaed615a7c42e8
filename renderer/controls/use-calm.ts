import { useEffect, useState } from "react";

/**
 * Whether the user has paused since this appeared. Keys and presses that follow each other right away were meant for
 * what was there before. What the user has asked for themselves is no surprise: then it is always so.
 */
export function useCalm(isSudden = true): boolean {
  const [isCalm, setCalm] = useState(!isSudden);
  useEffect(() => {
    if (isCalm) return;
    let timer = setTimeout(setCalm, CALM_MS, true);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(setCalm, CALM_MS, true);
    };
    const signs = ["keydown", "pointerdown"];
    for (const sign of signs) window.addEventListener(sign, wait, true);
    return () => {
      clearTimeout(timer);
      for (const sign of signs) window.removeEventListener(sign, wait, true);
    };
  }, [isCalm]);
  return isCalm;
}

/** In milliseconds. */
export const CALM_MS = 700;
