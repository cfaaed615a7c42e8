/** Quieter than this, in decibels below full scale, counts as silence. */
export const SILENCE_DBFS = -50;

export const dbfs = (rms: number): number => (rms > 0 ? 20 * Math.log10(rms) : Number.NEGATIVE_INFINITY);
