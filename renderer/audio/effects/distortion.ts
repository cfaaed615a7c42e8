/*
 * Two distortion pedals on the shared drive design, with the same knob ranges. They differ in
 * their clippers, though both shape the signal twice with a gain of 0.7 in between.
 */
import { createDrivePedal } from "./drive-pedal.ts";
import { cut, gain, shaper } from "./nodes.ts";
import { makeAsymmetricClipCurve, makeHardClipCurve } from "./shaper-curves.ts";

/**
 * Each triple is minimum, maximum and start; `as const` keeps them tuples, as the design requires.
 */
const knobs = { drive: [1, 40, 10], tone: [500, 8000, 2800], level: [0, 1.5, 0.5] } as const;

export const distortion = createDrivePedal({
  category: "distortion",
  model: "standard",
  color: 2,
  ...knobs,
  createClipper: (context) => [
    shaper(context, makeHardClipCurve()),
    gain(context, 0.7),
    shaper(context, makeHardClipCurve()),
  ],
});

export const yellowDistortion = createDrivePedal({
  category: "distortion",
  model: "yellow",
  color: 4,
  ...knobs,
  createClipper: (context) => [
    shaper(context, makeAsymmetricClipCurve()),
    gain(context, 0.7),
    shaper(context, makeHardClipCurve()),
    // Clipping one side more than the other pushes the wave off the middle; this brings it back.
    cut(context, "highpass", 20),
  ],
});
