import { clamp } from "@quavrelle/model";

const FULL_VOLUME = 16;
const DEFAULT_VOLUME = 15;

/** A track's volume, 0 to 16, as a knob shows it, 0 to 100. */
export const knobFromTrackVolume = (volume = DEFAULT_VOLUME): number =>
  (clamp(volume, 0, FULL_VOLUME) / FULL_VOLUME) * 100;

export const trackVolumeFromKnob = (knob: number): number =>
  Number.isFinite(knob) ? Math.round((clamp(knob, 0, 100) / 100) * FULL_VOLUME) : DEFAULT_VOLUME;
