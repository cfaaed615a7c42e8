import { clamp } from "@quavrelle/model";

/** The keys that plucks are rendered at. */
const LOWEST_KEY = 20;
const HIGHEST_KEY = 108;

export const midiKeyToFrequency = (key: number): number => 440 * 2 ** ((key - 69) / 12);

export const clampMidiKey = (key: number): number => clamp(Math.round(key), LOWEST_KEY, HIGHEST_KEY);
