import { clamp } from "@quavrelle/model";

/*
 * How the drive pedals and amplifiers bend a wave. Every curve is 0 at 0, so silence stays silent.
 */

const POINTS = 1025;
const DRIVE = 2.5;
/** How far the asymmetric curve is pushed off the middle. */
const OFFSET = 0.22;
/** The fuzz lets nothing quieter through. */
const GATE = 0.05;

/** The curve of a function over -1 to 1. */
export const sampleCurve = (f: (x: number) => number): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: POINTS }, (_, i) => f((2 * i) / (POINTS - 1) - 1));

export const makeSoftClipCurve = () => sampleCurve((x) => Math.tanh(DRIVE * x));

export const makeHardClipCurve = () => sampleCurve((x) => clamp(DRIVE * x, -1, 1));

/** Clips one side earlier than the other, which adds the even overtones. */
export const makeAsymmetricClipCurve = () =>
  sampleCurve((x) => Math.tanh(DRIVE * (x + OFFSET)) - Math.tanh(DRIVE * OFFSET));

export const makeFuzzCurve = () => sampleCurve((x) => Math.sign(x) * clamp(8 * (Math.abs(x) - GATE), 0, 1));
