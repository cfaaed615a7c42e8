import { connectInLine, gain, sine } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

const STAGES = 4;
/** How far the notches move at full depth. */
const SWEEP_HZ = 700;

export const phaser = definePedal({
  category: "modulation",
  model: "phaser",
  color: 2,
  plainSignal: "beside",
  memory: () => Number.POSITIVE_INFINITY,
  paramSpec: [
    knob("rate", [0.1, 8, 0.5], { unit: "Hz", curve: "log" }),
    knob("depth", [0, 1, 0.7]),
    knob("mix", [0, 1, 0.7]),
  ],
  build(context, wetInput, wetOutput) {
    const lfo = sine(context);
    const sweep = gain(context);
    const stages = Array.from(
      { length: STAGES },
      () => new BiquadFilterNode(context, { type: "allpass", frequency: 900, Q: 0.7 }),
    );
    connectInLine(wetInput, ...stages, wetOutput);
    lfo.connect(sweep);
    for (const stage of stages) sweep.connect(stage.frequency);
    return {
      set({ rate, depth }, turn) {
        turn(lfo.frequency, rate);
        turn(sweep.gain, depth * SWEEP_HZ);
      },
      dispose: () => lfo.stop(),
    };
  },
});
