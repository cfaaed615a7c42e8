import { clamp } from "@quavrelle/model";
import { connectInLine, cut, delayOf, gain, shaper } from "../nodes.ts";
import { definePedal, knob, type PedalIdentity, type PedalModule } from "./pedal-module.ts";

const OVERDRIVE = {
  drive: [1, 30, 6],
  tone: [500, 8000, 3200],
  level: [0, 1.5, 0.6],
  clipsAllFrom: 4,
} as const;

export const overdrive = createDrivePedal({
  category: "overdrive",
  model: "standard",
  color: 2,
  ...OVERDRIVE,
  createClipper: (context) => [shaper(context, makeSoftClipCurve())],
});

/** Turns the lows down before it clips, so that the strings of a chord stay apart. */
export const transparentOverdrive = createDrivePedal({
  category: "overdrive",
  model: "transparent",
  color: 3,
  ...OVERDRIVE,
  createClipper: (context) => [
    new BiquadFilterNode(context, { type: "lowshelf", frequency: 720, gain: -10 }),
    shaper(context, makeSoftClipCurve()),
  ],
});

const DISTORTION = {
  drive: [1, 40, 10],
  tone: [500, 8000, 2800],
  level: [0, 1.5, 0.5],
  clipsAllFrom: 2.3,
} as const;

export const distortion = createDrivePedal({
  category: "distortion",
  model: "standard",
  color: 2,
  ...DISTORTION,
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
  ...DISTORTION,
  createClipper: (context) => [
    shaper(context, makeAsymmetricClipCurve()),
    gain(context, 0.7),
    shaper(context, makeHardClipCurve()),
  ],
});

export const fuzz = definePedal({
  category: "distortion",
  model: "fuzz",
  color: 7,
  clipping: ({ fuzz }) => clippedAt(fuzz, 4),
  paramSpec: [knob("fuzz", [1, 40, 12], { curve: "log" }), knob("level", [0, 1.5, 0.5])],
  build(context, wetInput, wetOutput) {
    const driven = gain(context);
    const volume = gain(context);
    const clipper = shaper(context, makeFuzzCurve());
    connectInLine(
      wetInput,
      driven,
      clipper,
      toMiddle(context),
      cut(context, "lowpass", 3400),
      volume,
      wetOutput,
    );
    return {
      delay: delayOf(context, [clipper]),
      set({ fuzz, level }, turn) {
        turn(driven.gain, fuzz);
        turn(volume.gain, FUZZ_LEVEL * level);
      },
    };
  },
});

/** What leaves the fuzz is nearly square, and so much louder than a wave that is clipped less. */
const FUZZ_LEVEL = 0.6;

type Range = readonly [min: number, max: number, initial: number];

interface DriveDesign {
  readonly color: 2 | 3 | 4;
  readonly drive: Range;
  readonly tone: Range;
  readonly level: Range;
  /** From which drive on nearly the whole wave is clipped. */
  readonly clipsAllFrom: number;
  /** What the driven signal runs through, in order. */
  readonly createClipper: (context: BaseAudioContext) => readonly AudioNode[];
}

/** The pedal with three knobs: drive into a clipper, tone behind it, level at the end. */
function createDrivePedal({
  drive,
  tone,
  level,
  clipsAllFrom,
  createClipper,
  ...rest
}: PedalIdentity<"overdrive" | "distortion"> & DriveDesign): PedalModule {
  return definePedal({
    ...rest,
    clipping: ({ drive }) => clippedAt(drive, clipsAllFrom),
    paramSpec: [
      knob("drive", drive, { curve: "log" }),
      knob("tone", tone, { unit: "Hz", curve: "log" }),
      knob("level", level),
    ],
    build(context, wetInput, wetOutput) {
      const clipper = createClipper(context);
      const driven = gain(context);
      const toneFilter = cut(context, "lowpass");
      const volume = gain(context);
      connectInLine(wetInput, driven, ...clipper, toMiddle(context), toneFilter, volume, wetOutput);
      return {
        delay: delayOf(context, clipper),
        set({ drive, tone, level }, turn) {
          turn(driven.gain, drive);
          turn(toneFilter.frequency, tone);
          turn(volume.gain, level);
        },
      };
    },
  });
}

/** How much of a wave is clipped: nearly all from a drive on, and nothing to speak of at a quarter of it. */
const clippedAt = (drive: number, allFrom: number): number =>
  clamp(1 + Math.log(drive / allFrom) / Math.log(4), 0, 1);

/** Clipping one side of a wave more than the other pushes it off the middle; this brings it back. */
const toMiddle = (context: BaseAudioContext) => cut(context, "highpass", 20);

/*
 * How the drive pedals and amplifiers bend a wave. Every curve is 0 at 0, so silence stays silent.
 */

const POINTS = 1025;
const DRIVE = 2.5;
/** How far the asymmetric curve is pushed off the middle. */
const OFFSET = 0.22;
/** The fuzz lets nothing quieter through. */
const GATE = 0.05;

export const softClip = (x: number): number => Math.tanh(DRIVE * x);
export const makeSoftClipCurve = () => sampleCurve(softClip);

const makeHardClipCurve = () => sampleCurve((x) => clamp(DRIVE * x, -1, 1));

/** Clips one side earlier than the other, which adds the even overtones. */
const makeAsymmetricClipCurve = () =>
  sampleCurve((x) => Math.tanh(DRIVE * (x + OFFSET)) - Math.tanh(DRIVE * OFFSET));

const makeFuzzCurve = () => sampleCurve((x) => Math.sign(x) * clamp(8 * (Math.abs(x) - GATE), 0, 1));

/** The curve of a function over -1 to 1. */
const sampleCurve = (f: (x: number) => number): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: POINTS }, (_, i) => f((2 * i) / (POINTS - 1) - 1));
