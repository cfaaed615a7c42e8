/*
 * A fuzz pedal with two knobs: gain into a single shaping curve, a fixed lowpass at 3400 Hz, then
 * volume.
 */
import { connectInLine, cut, delayOf, gain, shaper } from "./nodes.ts";
import { knob } from "./param-spec.ts";
import { definePedal } from "./pedal-module.ts";
import { makeFuzzCurve } from "./shaper-curves.ts";

export const fuzz = definePedal({
  category: "distortion",
  model: "fuzz",
  color: 7,
  paramSpec: [knob("fuzz", [1, 40, 12], { curve: "log" }), knob("level", [0, 1.5, 0.5])],
  build(context, wetInput, wetOutput) {
    const driven = gain(context);
    const volume = gain(context);
    const clipper = shaper(context, makeFuzzCurve());
    connectInLine(wetInput, driven, clipper, cut(context, "lowpass", 3400), volume, wetOutput);
    return {
      delay: delayOf(context, [clipper]),
      set({ fuzz, level }, turn) {
        // `turn` sets the value outright while the pedal is built and glides to it afterwards, so
        // that a turned knob makes no click.
        turn(driven.gain, fuzz);
        turn(volume.gain, level);
      },
    };
  },
});
