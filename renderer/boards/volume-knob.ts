const FULL_VOLUME = 16;
const DEFAULT_VOLUME = 15;

/** A track's volume, 0 to 16, as a knob shows it, 0 to 100. */
export const knobFromTrackVolume = (volume = DEFAULT_VOLUME): number =>
  (Math.min(FULL_VOLUME, Math.max(0, volume)) / FULL_VOLUME) * 100;

export const trackVolumeFromKnob = (knob: number): number =>
  Number.isFinite(knob) ? Math.round((Math.min(100, Math.max(0, knob)) / 100) * FULL_VOLUME) : DEFAULT_VOLUME;
