import { connectInLine, createSwing, gain } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

const STAGES = 4;
/** How far the notches move at full depth. */
const SWEEP_HZ = 700;

export const phaser = definePedal({
  category: "modulation",
  model: "phaser",
  color: 2,
  plainSignal: "beside",
  paramSpec: [
    knob("rate", [0.1, 8, 0.5], { unit: "Hz", curve: "log" }),
    knob("depth", [0, 1, 0.7]),
    knob("mix", [0, 1, 0.7]),
  ],
  build(context, wetInput, wetOutput) {
    const lfo = createSwing(context);
    const sweep = gain(context);
    const stages = Array.from(
      { length: STAGES },
      () => new BiquadFilterNode(context, { type: "allpass", frequency: 900, Q: 0.7 }),
    );
    connectInLine(wetInput, ...stages, wetOutput);
    lfo.wave.connect(sweep);
    for (const stage of stages) sweep.connect(stage.frequency);
    return {
      set({ rate, depth }, turn) {
        lfo.setRate(rate, turn);
        turn(sweep.gain, depth * SWEEP_HZ);
      },
      dispose: () => lfo.wave.stop(),
    };
  },
});
