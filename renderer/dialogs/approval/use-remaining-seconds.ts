import { useEffect, useEffectEvent, useState } from "react";

const secondsUntil = (time: number): number => Math.max(0, Math.ceil((time - Date.now()) / 1000));

/** Counts down to a time of the wall clock, and says when it has come. */
export function useRemainingSeconds(expiresAt: number, onExpire: () => void): number {
  const [seconds, setSeconds] = useState(() => secondsUntil(expiresAt));
  const expire = useEffectEvent(onExpire);
  useEffect(() => {
    setSeconds(secondsUntil(expiresAt));
    const timer = setInterval(() => {
      const left = secondsUntil(expiresAt);
      setSeconds(left);
      if (left > 0) return;
      clearInterval(timer);
      expire();
    }, 1000);
    return () => clearInterval(timer);
  }, [expiresAt]);
  return seconds;
}
