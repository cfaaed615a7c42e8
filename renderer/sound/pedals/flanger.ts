/*
 * Mixes a sound with a copy of itself about 4.5 ms late, sways that lateness with an LFO, and
 * feeds the copy back into its own delay.
 */
import { connectInLine, createSwing, gain, sweepOf } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

export const flanger = definePedal({
  category: "modulation",
  model: "flanger",
  color: 5,
  plainSignal: "beside",
  paramSpec: [
    knob("rate", [0.05, 4, 0.25], { unit: "Hz", curve: "log" }),
    knob("depth", [0, 1.5, 1], { unit: "ms" }),
    knob("feedback", [0, 0.7, 0.35]),
    knob("mix", [0, 1, 0.5]),
  ],
  build(context, wetInput, wetOutput) {
    const lfo = createSwing(context);
    const sweep = gain(context);
    const delay = new DelayNode(context, { maxDelayTime: 0.05, delayTime: 0.0045 });
    const back = gain(context);
    connectInLine(wetInput, delay, wetOutput);
    // Web Audio needs a delay in every loop, and keeps it no shorter than a render quantum: 128
    // frames, about 2.9 ms at 44.1 kHz.
    connectInLine(delay, back, delay);
    lfo.wave.connect(sweep).connect(delay.delayTime);
    return {
      set({ rate, depth, feedback }, turn) {
        lfo.setRate(rate, turn);
        turn(sweep.gain, sweepOf(depth));
        turn(back.gain, feedback);
      },
      dispose: () => lfo.wave.stop(),
    };
  },
});
