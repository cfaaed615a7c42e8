import { clamp } from "@quavrelle/model";

/*
 * The file's faders go from 0 to 1, a hundredth being half a decibel, and are at 0.8 for a sound as recorded.
 * The song's volumes go to 16 in equal steps of loudness, with 15 for the sound as recorded.
 */

const UNCHANGED = { fader: 0.8, volume: 15 };

/** How far the fader moves for a sound ten times as loud: 20 decibels. */
const FADER_PER_DECADE = 0.4;

/** The nearest whole volume. */
export const volumeOfFader = (fader: number): number =>
  clamp(Math.round(UNCHANGED.volume * 10 ** ((fader - UNCHANGED.fader) / FADER_PER_DECADE)), 0, 16);

export const faderOfVolume = (volume: number): number =>
  clamp(UNCHANGED.fader + FADER_PER_DECADE * Math.log10(volume / UNCHANGED.volume), 0, 1);

/** From 0 (left) to 16 (right), as the song counts. */
export const balanceOfFader = (fader: number): number => clamp(Math.floor(fader * 16), 0, 16);
