import type { ChannelMixerState } from "@quavrelle/sequence";

/** How a channel is heard before anyone mixes it. */
export const UNMIXED: ChannelMixerState = { gain: 1, pan: 0, muted: false };

/** Seconds in which a level, a pan or a tone covers two thirds of its way. */
export const FADER_TIME_CONSTANT = 0.02;

/** Moves a control of the mixer without a click: from now on it approaches the value. */
export function moveFader({ currentTime }: BaseAudioContext, param: AudioParam, value: number): void {
  param.setTargetAtTime(value, currentTime, FADER_TIME_CONSTANT);
}
