import { centsBetweenHz, frequencyOfMidi } from "../analysis/pitch.ts";

const IN_TUNE_CENTS = 3;
const NEAR_CENTS = 15;
const CENTS_PER_LED = 4.7;
/** A string is in tune when it has been for so long. */
const HOLD_MS = 600;

/** On each side of the one in the middle. */
export const LEDS = 10;

export type TuneZone = "in" | "near" | "far";

export function tuneZone(cents: number): TuneZone {
  const distance = Math.abs(cents);
  if (distance <= IN_TUNE_CENTS) return "in";
  return distance <= NEAR_CENTS ? "near" : "far";
}

/** Which light shows the offset: 0 in the middle, −10 at the flat end, 10 at the sharp one. */
export function ledIndex(cents: number): number {
  const beyond = Math.abs(cents) - IN_TUNE_CENTS;
  return beyond <= 0 ? 0 : Math.sign(cents) * Math.min(LEDS, Math.ceil(beyond / CENTS_PER_LED));
}

/** The string that is meant by a pitch; null where there are none. */
export function nearestStringIndex(hz: number, tuning: readonly number[], a4Hz: number): number | null {
  const distances = tuning.map((midi) => Math.abs(centsBetweenHz(hz, frequencyOfMidi(midi, a4Hz))));
  return distances.length > 0 ? distances.indexOf(Math.min(...distances)) : null;
}

/** Hears strings over time; gives the one that has just been in tune for long enough. */
export function createTunedHold(): (inTune: number | null, nowMs: number) => number | null {
  let held: number | null = null;
  let since = 0;
  return (inTune, nowMs) => {
    if (inTune !== held) {
      held = inTune;
      since = nowMs;
    }
    return held !== null && nowMs - since >= HOLD_MS ? held : null;
  };
}
