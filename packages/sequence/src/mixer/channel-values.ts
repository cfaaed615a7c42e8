import { clamp } from "@quavrelle/model";

/** How loud one track is, and where it stands. */
export interface ChannelMixerState {
  /** 1 is unity. */
  readonly gain: number;
  /** -1 (left) to 1 (right). */
  readonly pan: number;
  readonly muted: boolean;
}

const UNITY_VOLUME = 15;
const CENTRE_BALANCE = 8;

/** The top of a track's tone knob, where it stands at first and nothing is filtered. */
export const TONE_KNOB_MAX = 100;
const LOWEST_CUTOFF_HZ = 600;
const HIGHEST_CUTOFF_HZ = 20_000;

/** A track's volume as a gain. */
export const gainFromVolume = (volume = UNITY_VOLUME): number => Math.max(0, volume) / UNITY_VOLUME;

export const panFromBalance = (balance = CENTRE_BALANCE): number =>
  clamp((balance - CENTRE_BALANCE) / CENTRE_BALANCE, -1, 1);

export const toneKnobOf = (toneKnobs: Readonly<Record<number, number>>, trackIndex: number): number =>
  toneKnobs[trackIndex] ?? TONE_KNOB_MAX;

/** Above which frequency a track's tone knob takes the sound away; null for no filter. */
export function toneCutoffHzFromKnob(knob: number): number | null {
  if (!Number.isFinite(knob) || knob >= TONE_KNOB_MAX) return null;
  return LOWEST_CUTOFF_HZ * (HIGHEST_CUTOFF_HZ / LOWEST_CUTOFF_HZ) ** (Math.max(0, knob) / TONE_KNOB_MAX);
}
