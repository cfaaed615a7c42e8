import { useEffect, useState } from "react";

const PAUSE_MS = 700;

/**
 * Whether the user has paused since this appeared. Keys and presses that follow each other right away were meant for
 * what was there before.
 */
export function useCalm(): boolean {
  const [isCalm, setCalm] = useState(false);
  useEffect(() => {
    if (isCalm) return;
    let timer = setTimeout(setCalm, PAUSE_MS, true);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(setCalm, PAUSE_MS, true);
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
