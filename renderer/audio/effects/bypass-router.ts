import { smoothParam } from "./glide.ts";

/** The frame of every pedal: the signal beside the effect, the signal through it, and a switch between them. */
export interface BypassRouter {
  readonly input: GainNode;
  readonly output: GainNode;
  /** The effect stands between `wetInput` and `wetOutput`. */
  readonly wetInput: GainNode;
  readonly wetOutput: GainNode;
  /** How much is heard of the plain signal and of the effect while the pedal is on. */
  setActiveLevels(dry: number, wet: number): void;
  /**
   * A bypassed pedal passes its input at unity. The effect keeps hearing it, so what it holds at the moment
   * of switching on again (the repeats of a delay) is heard.
   */
  setBypass(bypass: boolean): void;
}

export function createBypassRouter(context: BaseAudioContext, dry: number, wet: number): BypassRouter {
  const gain = (value = 1) => new GainNode(context, { gain: value });
  const [input, output, wetInput, wetOutput] = [gain(), gain(), gain(), gain()];
  const dryGain = gain(dry);
  const wetGain = gain(wet);
  input.connect(dryGain).connect(output);
  input.connect(wetInput);
  wetOutput.connect(wetGain).connect(output);

  let levels = { dry, wet };
  let isBypassed = false;
  const apply = () => {
    smoothParam(context, dryGain.gain, isBypassed ? 1 : levels.dry);
    smoothParam(context, wetGain.gain, isBypassed ? 0 : levels.wet);
  };
  return {
    input,
    output,
    wetInput,
    wetOutput,
    setActiveLevels(dry, wet) {
      levels = { dry, wet };
      apply();
    },
    setBypass(bypass) {
      isBypassed = bypass;
      apply();
    },
  };
}
