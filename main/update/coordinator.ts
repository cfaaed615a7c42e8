import type { CheckOutcome } from "./check.ts";

type Run = (interactive: boolean) => Promise<CheckOutcome>;

/**
 * Merges checks that would run at once. A check that the user asks for waits for an automatic one to end,
 * and then has its own say.
 */
export const createCheckCoordinator = (run: Run): Run => {
  let running: { interactive: boolean; outcome: Promise<CheckOutcome> } | null = null;
  return (interactive) => {
    if (running && (running.interactive || !interactive)) return running.outcome;
    const before = running?.outcome.catch(() => {}) ?? Promise.resolve();
    const mine = { interactive, outcome: before.then(() => run(interactive)) };
    running = mine;
    const forget = () => {
      if (running === mine) running = null;
    };
    mine.outcome.then(forget, forget);
    return mine.outcome;
  };
};
