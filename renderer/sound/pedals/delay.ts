import { connectInLine, cut, gain } from "../nodes.ts";
import { definePedal, knob, repeatsUntilSilence } from "./pedal-module.ts";

/** Every repeat passes the tone filter once more, and so comes back darker. */
export const delay = definePedal({
  category: "delay",
  model: "standard",
  color: 6,
  plainSignal: "beside",
  memory: ({ time, feedback }) => (time / 1000) * repeatsUntilSilence(feedback),
  paramSpec: [
    knob("time", [50, 1500, 320], { unit: "ms", curve: "log" }),
    knob("feedback", [0, 0.9, 0.35]),
    knob("tone", [500, 8000, 4000], { unit: "Hz", curve: "log" }),
    knob("mix", [0, 1, 0.3]),
  ],
  build(context, wetInput, wetOutput) {
    const line = new DelayNode(context, { maxDelayTime: 1.5 });
    const toneFilter = cut(context, "lowpass");
    const back = gain(context);
    connectInLine(wetInput, line, toneFilter, wetOutput);
    connectInLine(toneFilter, back, line);
    return {
      set({ time, feedback, tone }, turn) {
        turn(line.delayTime, time / 1000);
        turn(back.gain, feedback);
        turn(toneFilter.frequency, tone);
      },
    };
  },
});
