import { connectInLine, createSwing, gain } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

/** The volume swings between 1 - depth and 1. */
export const tremolo = definePedal({
  category: "modulation",
  model: "tremolo",
  color: 6,
  paramSpec: [knob("rate", [0.5, 14, 5], { unit: "Hz", curve: "log" }), knob("depth", [0, 1, 0.7])],
  build(context, wetInput, wetOutput) {
    const lfo = createSwing(context);
    const swing = gain(context);
    const volume = gain(context);
    connectInLine(wetInput, volume, wetOutput);
    lfo.wave.connect(swing).connect(volume.gain);
    return {
      set({ rate, depth }, turn) {
        lfo.setRate(rate, turn);
        turn(swing.gain, depth / 2);
        turn(volume.gain, 1 - depth / 2);
      },
      dispose: () => lfo.wave.stop(),
    };
  },
});
