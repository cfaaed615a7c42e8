/** How many frames to keep: until no channel is heard any more, and a moment longer. Silence keeps none. */
export function trailingSilenceEnd(
  channels: readonly Float32Array[],
  sampleRate: number,
  { floorDb = -60, holdSeconds = 0.5 } = {},
): number {
  const floor = 10 ** (floorDb / 20);
  const length = Math.max(0, ...channels.map((channel) => channel.length));
  const audibleEnd = Math.max(
    0,
    ...channels.map((channel) => channel.findLastIndex((sample) => Math.abs(sample) >= floor) + 1),
  );
  if (audibleEnd === 0) return 0;
  return Math.min(length, audibleEnd + Math.max(1, Math.round(holdSeconds * sampleRate)));
}
