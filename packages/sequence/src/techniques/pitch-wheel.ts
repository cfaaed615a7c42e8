/** A 14-bit pitch wheel that spans 16 semitones either way. */
export const WHEEL_CENTRE = 8192;
const STEPS_PER_SEMITONE = 512;

export const pitchWheel = (quarterTones: number): number =>
  WHEEL_CENTRE + (quarterTones / 2) * STEPS_PER_SEMITONE;

export const wheelToSemitones = (wheel: number): number => (wheel - WHEEL_CENTRE) / STEPS_PER_SEMITONE;
