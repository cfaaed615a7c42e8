import { barCapacityTicks, DEFAULT_TIME_SIGNATURE, type TimeSignature } from "@quavrelle/model";

/** Length of a bar in whole ticks. A signature without a length, such as 4/0, counts as 4/4. */
export function timeSignatureTicks(timeSignature: TimeSignature): number {
  const ticks = Math.round(barCapacityTicks(timeSignature));
  return ticks > 0 && Number.isFinite(ticks) ? ticks : barCapacityTicks(DEFAULT_TIME_SIGNATURE);
}
