import { clamp } from "@quavrelle/model";

export const MIN_DISPLAY_SCALE = 0.5;
export const MAX_DISPLAY_SCALE = 2;
export const DISPLAY_SCALE_STEP = 0.1;

export const MIN_AUTOSAVE_SECONDS = 10;
export const MAX_AUTOSAVE_SECONDS = 120;

export const MIN_VISIBLE_FRETS = 12;
export const MAX_VISIBLE_FRETS = 24;

/** The nearest zoom step within the limits. */
export const clampDisplayScale = (scale: number): number =>
  Math.round(clamp(scale, MIN_DISPLAY_SCALE, MAX_DISPLAY_SCALE) * 10) / 10;

export const clampAutosaveInterval = (seconds: number): number =>
  clamp(Math.round(seconds), MIN_AUTOSAVE_SECONDS, MAX_AUTOSAVE_SECONDS);

export const clampVisibleFrets = (count: number): number =>
  clamp(count, MIN_VISIBLE_FRETS, MAX_VISIBLE_FRETS);
