/** Rounds halves up, and never gives minus zero. */
function round(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale + 0;
}

/** Moments of a performance are told in whole microseconds, so that equal moments compare as equal. */
export const roundSeconds = (seconds: number): number => round(seconds, 6);

export const roundSemitones = (semitones: number): number => round(semitones, 4);
