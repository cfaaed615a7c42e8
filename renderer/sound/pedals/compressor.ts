import { gainToDb } from "../engine/levels.ts";
import { connectInLine, gain } from "../nodes.ts";
import { definePedal, knob } from "./pedal-module.ts";

/** The platform's compressor looks this far ahead. The limiter at the end of the engine is one too. */
export const COMPRESSOR_SECONDS = 0.006;

export const compressor = definePedal({
  category: "compressor",
  model: "standard",
  color: 9,
  memory: ({ release }) => 12 * release,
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
        turn(volume.gain, dbToGain(makeup - platformMakeup(threshold, ratio)));
      },
    };
  },
});

/** Decibels above the threshold within which the platform's compressor bends from no compression to all of it. */
const KNEE = 30;

/**
 * By how many decibels the platform raises all that comes out of its compressor: six tenths of what the loudest sound
 * loses. The pedal takes them back, so that quiet notes are as much louder as its own knob says.
 */
function platformMakeup(threshold: number, ratio: number): number {
  const start = dbToGain(threshold);
  const kneeEnd = dbToGain(threshold + KNEE);
  const bent = (level: number, bend: number) => start + (1 - Math.exp(-bend * (level - start))) / bend;
  const slopeAtEnd = (bend: number) =>
    gainToDb(bent(1.001 * kneeEnd, bend) / bent(kneeEnd, bend)) / gainToDb(1.001);

  // The knee bends just as much as lets it go on into the full ratio.
  let [least, most] = [0.1, 10_000];
  for (let step = 0; step < 15; step += 1) {
    const middle = Math.sqrt(least * most);
    if (slopeAtEnd(middle) < 1 / ratio) most = middle;
    else least = middle;
  }
  const bend = Math.sqrt(least * most);
  const loudest =
    kneeEnd > 1 ? gainToDb(bent(1, bend)) : gainToDb(bent(kneeEnd, bend)) - (threshold + KNEE) / ratio;
  return -0.6 * loudest;
}

const dbToGain = (dB: number): number => 10 ** (dB / 20);
