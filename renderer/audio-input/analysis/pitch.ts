import { clamp } from "@quavrelle/model";

/** The key of the reference pitch, A4. */
const A4 = 69;

export const DEFAULT_A4_HZ = 440;
export const MIN_A4_HZ = 415;
export const MAX_A4_HZ = 466;

export const clampA4Hz = (value: number): number =>
  Number.isFinite(value) ? clamp(value, MIN_A4_HZ, MAX_A4_HZ) : DEFAULT_A4_HZ;

/** A frequency as a musician reads it: the nearest note, and how far from it, −50 up to but not including 50. */
export interface PitchReading {
  readonly hz: number;
  readonly midi: number;
  readonly cents: number;
}

export const frequencyOfMidi = (midi: number, a4Hz = DEFAULT_A4_HZ): number => a4Hz * 2 ** ((midi - A4) / 12);

/** The key of a frequency, with its fraction. */
export const midiOfFrequency = (hz: number, a4Hz = DEFAULT_A4_HZ): number => A4 + 12 * Math.log2(hz / a4Hz);

/** How far `a` is above `b`. */
export const centsBetweenHz = (a: number, b: number): number => 1200 * Math.log2(a / b);

/** Null for what is no frequency. */
export function pitchReadingOf(hz: number, a4Hz = DEFAULT_A4_HZ): PitchReading | null {
  if (!Number.isFinite(hz) || hz <= 0) return null;
  const midi = Math.round(midiOfFrequency(hz, a4Hz));
  return { hz, midi, cents: centsBetweenHz(hz, frequencyOfMidi(midi, a4Hz)) };
}
