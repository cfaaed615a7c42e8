import { connectInLine } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

export const eq3 = definePedal({
  category: "eq3",
  model: "standard",
  color: 4,
  paramSpec: [
    knob("low", [-15, 15, 0], { unit: "dB", name: "eq.low" }),
    knob("mid", [-15, 15, 0], { unit: "dB", name: "eq.mid" }),
    knob("midFreq", [200, 4000, 800], { unit: "Hz", curve: "log", name: "eq.midFreq" }),
    knob("high", [-15, 15, 0], { unit: "dB", name: "eq.high" }),
  ],
  build(context, wetInput, wetOutput) {
    const lowShelf = new BiquadFilterNode(context, { type: "lowshelf", frequency: 120 });
    const bell = new BiquadFilterNode(context, { type: "peaking", Q: 0.9 });
    const highShelf = new BiquadFilterNode(context, { type: "highshelf", frequency: 3200 });
    connectInLine(wetInput, lowShelf, bell, highShelf, wetOutput);
    return {
      set({ low, mid, midFreq, high }, turn) {
        turn(lowShelf.gain, low);
        turn(bell.gain, mid);
        turn(bell.frequency, midFreq);
        turn(highShelf.gain, high);
      },
    };
  },
});
