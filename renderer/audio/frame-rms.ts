/** How loud a stretch of sound is, 0 to 1. */
export function frameRms(frame: Float32Array): number {
  if (frame.length === 0) return 0;
  let energy = 0;
  for (const sample of frame) energy += sample * sample;
  return Math.sqrt(energy / frame.length);
}
