const most = 1_000_000;

/** To the nearest ten seconds. */
export const roundDurationSec = (seconds: number): number =>
  Number.isFinite(seconds) && seconds > 0 ? Math.min(most, Math.round(seconds / 10) * 10) : 0;

/** Down to the series 1, 2, 5, 10, 20, 50, … so that a count tells no more than its size. */
export const roundCount = (count: number): number => {
  if (!Number.isFinite(count) || count < 1) return 0;
  const capped = Math.min(most, count);
  const power = 10 ** (String(Math.floor(capped)).length - 1);
  const step = [5, 2, 1].find((factor) => factor * power <= capped) ?? 1;
  return step * power;
};
