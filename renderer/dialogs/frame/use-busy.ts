import { useState } from "react";
import { flushSync } from "react-dom";

/**
 * Tells whether a job runs, and runs one. Controls that are disabled meanwhile lose the focus; the one that had it
 * when the job began has it again afterwards.
 */
export function useBusy(): [isBusy: boolean, run: <Result>(job: () => Promise<Result>) => Promise<Result>] {
  const [isBusy, setBusy] = useState(false);
  const run = async <Result>(job: () => Promise<Result>) => {
    const focused = document.activeElement;
    setBusy(true);
    try {
      return await job();
    } finally {
      const hasLostFocus = focused instanceof HTMLElement && focused.matches(":disabled");
      flushSync(() => setBusy(false));
      if (hasLostFocus) focused.focus();
    }
  };
  return [isBusy, run];
}
