/** Seconds in which a turned knob covers two thirds of its way. */
const KNOB_TIME_CONSTANT = 0.01;

/** Moves an audio parameter without a click: from now on it approaches the value. */
export function smoothParam(context: BaseAudioContext, param: AudioParam, value: number): void {
  param.setTargetAtTime(value, context.currentTime, KNOB_TIME_CONSTANT);
}
