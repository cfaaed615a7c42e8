import { clamp } from "@quavrelle/model";

/*
 * Both mixers have faders that go beyond a sound as recorded: the song's stand at 15 of 16 for it, the file's
 * at 0.8 of 1. In between they keep their places, so a mix looks the same in both.
 */
const AS_RECORDED = { volume: 15, fader: 0.8 };

/** The nearest whole volume. */
export const volumeOfFader = (fader: number): number =>
  clamp(Math.round((fader * AS_RECORDED.volume) / AS_RECORDED.fader), 0, 16);

export const faderOfVolume = (volume: number): number => (volume * AS_RECORDED.fader) / AS_RECORDED.volume;

/** From 0 (left) to 16 (right), as the song counts. */
export const balanceOfFader = (fader: number): number => clamp(Math.floor(fader * 16), 0, 16);
