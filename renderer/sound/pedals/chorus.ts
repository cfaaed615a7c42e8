import { createSwing, gain, sweepOf } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

/** Two copies of the sound that drift against each other, one on each side: that makes it wide. */
const VOICES = [
  { delayTime: 0.015, sweep: 1 },
  { delayTime: 0.023, sweep: -0.7 },
];

export const chorus = definePedal({
  category: "chorus",
  model: "standard",
  color: 5,
  plainSignal: "beside",
  paramSpec: [
    knob("rate", [0.1, 8, 1.2], { unit: "Hz", curve: "log" }),
    knob("depth", [0, 8, 2.5], { unit: "ms" }),
    knob("mix", [0, 1, 0.4]),
  ],
  build(context, wetInput, wetOutput) {
    const lfo = createSwing(context);
    const mono = new GainNode(context, { gain: Math.SQRT1_2, channelCount: 1, channelCountMode: "explicit" });
    const sides = new ChannelMergerNode(context, { numberOfInputs: 2 });
    wetInput.connect(mono);
    sides.connect(wetOutput);
    const sweeps = VOICES.map(({ delayTime, sweep }, side) => {
      const delay = new DelayNode(context, { maxDelayTime: 0.1, delayTime });
      const amount = gain(context);
      mono.connect(delay).connect(sides, 0, side);
      lfo.wave.connect(amount).connect(delay.delayTime);
      return { amount, sweep };
    });
    return {
      set({ rate, depth }, turn) {
        lfo.setRate(rate, turn);
        for (const { amount, sweep } of sweeps) turn(amount.gain, sweep * sweepOf(depth));
      },
      dispose: () => lfo.wave.stop(),
    };
  },
});
