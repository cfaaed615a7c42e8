/** A MIDI velocity, 1 to 127, as events tell it: 0 to 1. */
export const normalizedVelocity = (velocity: number): number => (velocity + 17) / 160;

/** The MIDI velocity of an event. */
export const midiVelocity = (normalized: number): number => Math.round(normalized * 160 - 17);
