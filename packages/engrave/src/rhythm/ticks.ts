import {
  barCapacityTicks,
  beatDurationTicks,
  DEFAULT_TIME_SIGNATURE,
  type TimeSignature,
  type VoiceModel,
} from "@quavrelle/model";

/**
 * Where each beat of a voice starts, and last where the voice ends. The running sum is rounded, not each beat,
 * so that a septuplet ends where the other voice's half note does.
 */
export function beatStarts(voice: VoiceModel): number[] {
  const starts = [0];
  let sum = 0;
  for (const beat of voice.beats) {
    sum += beatDurationTicks(beat);
    starts.push(Math.round(sum));
  }
  return starts;
}

/** Length of a bar in whole ticks. A signature without a length, such as 4/0, counts as 4/4. */
export function timeSignatureTicks(timeSignature: TimeSignature): number {
  const ticks = Math.round(barCapacityTicks(timeSignature));
  return ticks > 0 && Number.isFinite(ticks) ? ticks : barCapacityTicks(DEFAULT_TIME_SIGNATURE);
}
