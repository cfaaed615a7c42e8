import { createDrivePedal } from "./drive-pedal.ts";
import { cut, shaper } from "./nodes.ts";
import { makeSoftClipCurve } from "./shaper-curves.ts";

const knobs = { drive: [1, 30, 6], tone: [500, 8000, 3200], level: [0, 1.5, 0.6] } as const;

export const overdrive = createDrivePedal({
  category: "overdrive",
  model: "standard",
  color: 2,
  ...knobs,
  createClipper: (context) => [shaper(context, makeSoftClipCurve())],
});

/** Cuts the lows before it clips, so that the strings of a chord stay apart. */
export const transparentOverdrive = createDrivePedal({
  category: "overdrive",
  model: "transparent",
  color: 3,
  ...knobs,
  createClipper: (context) => [cut(context, "highpass", 720), shaper(context, makeSoftClipCurve())],
});
