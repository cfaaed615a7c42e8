/** Quieter than this, in decibels below full scale, counts as silence. */
export const SILENCE_DBFS = -50;

export const dbfs = (rms: number): number => (rms > 0 ? 20 * Math.log10(rms) : Number.NEGATIVE_INFINITY);

/** The loudness of a frame, 0 to 1. */
export function frameRms(frame: Float32Array): number {
  if (frame.length === 0) return 0;
  let energy = 0;
  for (const sample of frame) energy += sample * sample;
  return Math.sqrt(energy / frame.length);
}
