/** The song's unit of time: a quarter note lasts this many ticks, whatever the tempo. */
export const TICKS_PER_QUARTER = 960;

/** A whole note in ticks. */
export const TICKS_PER_WHOLE = 4 * TICKS_PER_QUARTER;

/** Lengths that differ by no more than this are equal: tuplets need not last whole ticks. */
export const TICK_TOLERANCE = 1e-6;

/** The note values, longest first. Every search for a fitting value goes in this order. */
export const NOTE_VALUES = [
  "whole",
  "half",
  "quarter",
  "eighth",
  "sixteenth",
  "thirtySecond",
  "sixtyFourth",
] as const;

export type NoteValue = (typeof NOTE_VALUES)[number];
