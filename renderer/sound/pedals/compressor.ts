import { connectInLine, gain } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

/** The platform's compressor looks this far ahead. The limiter at the end of the engine is one too. */
export const COMPRESSOR_SECONDS = 0.006;

export const compressor = definePedal({
  category: "compressor",
  model: "standard",
  color: 9,
  paramSpec: [
    knob("threshold", [-60, 0, -24], { unit: "dB" }),
    knob("ratio", [1, 20, 4], { unit: ":1" }),
    knob("attack", [0.001, 0.3, 0.003], { unit: "s", curve: "log" }),
    knob("release", [0.05, 1, 0.25], { unit: "s", curve: "log" }),
    knob("makeup", [0, 24, 6], { unit: "dB" }),
  ],
  build(context, wetInput, wetOutput) {
    const dynamics = new DynamicsCompressorNode(context);
    const volume = gain(context);
    connectInLine(wetInput, dynamics, volume, wetOutput);
    return {
      delay: COMPRESSOR_SECONDS,
      set({ threshold, ratio, attack, release, makeup }, turn) {
        turn(dynamics.threshold, threshold);
        turn(dynamics.ratio, ratio);
        turn(dynamics.attack, attack);
        turn(dynamics.release, release);
        turn(volume.gain, dbToGain(makeup));
      },
    };
  },
});

const dbToGain = (dB: number): number => 10 ** (dB / 20);
