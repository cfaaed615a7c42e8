/*
 * Measures the computed impulse responses instead of comparing them with stored ones: their
 * length, peak, decay and level at chosen frequencies. The noise generator and the fast transform
 * are checked first, since other results rest on them. After that the reverbs, the shimmer's loop,
 * the cabinets and the instrument bodies are each held to what a listener would notice.
 */
import { describe, expect, test } from "vitest";
import { generateBodyIr } from "../rack/transducer.ts";
import { fftRadix2, spectralPeakMagnitude } from "../spectrum.ts";
import { CABINET_IR_IDS, generateCabinetIr, midbandGain, spectralResponseAt } from "./cabinet.ts";
import { createMulberry32, type Signal } from "./impulse-responses.ts";
import { generateAmbientIr, generatePlateIr, generateReverbIr, generateSpringIr } from "./reverb.ts";
import { generateShimmerLoopIr } from "./shimmer.ts";

const sampleRate = 48_000;

test("the noise is that of Mulberry32", () => {
  const random = createMulberry32(1);
  // Compared exactly, because a change in these numbers changes every response that draws its
  // noise from here.
  expect([random(), random(), random()]).toEqual([
    0.6270739405881613, 0.002735721180215478, 0.5274470399599522,
  ]);
});

test("the fast transform agrees with the slow one", () => {
  const random = createMulberry32(5);
  const signal = Float64Array.from({ length: 64 }, random);
  const real = signal.slice();
  const imaginary = new Float64Array(64);
  fftRadix2(real, imaginary);
  for (const bin of [0, 1, 13, 32, 63]) {
    // With 64 as both length and sample rate, a frequency equals the number of its bin.
    const slow = spectralResponseAt(signal, 64, bin);
    expect(real[bin]).toBeCloseTo(slow.real, 9);
    expect(imaginary[bin]).toBeCloseTo(slow.imaginary, 9);
  }
});

const rms = (signal: Signal, from: number, to: number) =>
  Math.sqrt(signal.subarray(from, to).reduce((sum, sample) => sum + sample ** 2, 0) / (to - from));

describe.each([
  ["reverb", generateReverbIr],
  ["plate", generatePlateIr],
  ["spring", generateSpringIr],
  ["ambient", generateAmbientIr],
])("the %s's response", (kind, generate) => {
  test("lasts as long as asked, falls by 30 dB in the half of it, and is wide", () => {
    const [left, right] = generate({ sampleRate, seconds: 1.8, damp: 0.5 }) as [Signal, Signal];
    expect([left.length, right.length]).toEqual([86_400, 86_400]);
    const window = 9600;
    // The windows start 43,200 samples apart, half of the 86,400, so a fall of 60 dB over the
    // whole makes 30 dB here.
    const fall = rms(left, 33_600, 33_600 + window) / rms(left, 76_800, 76_800 + window);
    // A precision of -0.8 allows about 3.2 dB either way, as noise never measures quite evenly.
    expect(20 * Math.log10(fall)).toBeCloseTo(30, -0.8);
    // Both channels are scaled by one factor, so only the louder needs to reach 1.
    expect(
      Math.max(...[left, right].map((signal) => signal.reduce((a, b) => Math.max(a, Math.abs(b))))),
    ).toBe(1);
    expect(left).not.toEqual(right);
  });

  test("can't last no time", () => {
    expect(() => generate({ sampleRate, seconds: 0, damp: 0 })).toThrow(`${kind} IR: invalid seconds: 0`);
  });
});

test("nothing grows in the shimmer's loop", () => {
  const { ir } = generateShimmerLoopIr({ sampleRate, seconds: 1 });
  // Below 1, each round loses something at every frequency: after 14 rounds at most 0.95 ** 14,
  // about 0.49, is left.
  expect(spectralPeakMagnitude(ir)).toBeCloseTo(0.95, 5);
});

test("all cabinets are equally loud, and sound the same at any rate", () => {
  const levelAt = (irId: string, rate: number, frequency: number) => {
    const { real, imaginary } = spectralResponseAt(
      generateCabinetIr({ sampleRate: rate, irId }),
      rate,
      frequency,
    );
    return 20 * Math.log10(Math.hypot(real, imaginary));
  };
  for (const irId of CABINET_IR_IDS) {
    for (const rate of [44_100, 48_000, 96_000])
      expect(midbandGain(generateCabinetIr({ sampleRate: rate, irId }), rate)).toBeCloseTo(1, 2);
    // The levels may differ by less than 0.05 dB between the two rates.
    for (const frequency of [110, 330, 525, 2500])
      expect(levelAt(irId, 48_000, frequency)).toBeCloseTo(levelAt(irId, 44_100, frequency), 1);
  }
  expect(() => generateCabinetIr({ sampleRate, irId: "cab8x8" })).toThrow("unknown irId: cab8x8");
});

test("a guitar cabinet shouts between 2 and 4 kHz and doesn't fizz; that of a bass lets its lowest string through", () => {
  const levelAt = (irId: string, frequency: number) => {
    const { real, imaginary } = spectralResponseAt(
      generateCabinetIr({ sampleRate, irId }),
      sampleRate,
      frequency,
    );
    return 20 * Math.log10(Math.hypot(real, imaginary));
  };
  // The mean of 20 levels in decibels, each divided by 20 before they are added. The upper end is
  // left out: from 2000 to 3500 the last point is 3425.
  const averageOf = (irId: string, from: number, to: number) =>
    Array.from({ length: 20 }, (_, i) => levelAt(irId, from + ((to - from) * i) / 20) / 20).reduce(
      (a, b) => a + b,
    );
  for (const irId of ["cab4x12", "cab2x12", "cab1x12"]) {
    expect(averageOf(irId, 2000, 3500), irId).toBeGreaterThan(2);
    expect(averageOf(irId, 9000, 15_000), irId).toBeLessThan(-20);
  }
  expect(levelAt("cab4x10", 41)).toBeGreaterThan(-4);
});

test.each(["steel", "nylon", "bass"] as const)("the body of %s favours no note", (kind) => {
  const response = generateBodyIr({ sampleRate: 44_100, kind });
  // Semitone steps over five octaves, from 41.2 Hz to 41.2 * 32, about 1318 Hz.
  const levels = Array.from({ length: 61 }, (_, index) => {
    const { real, imaginary } = spectralResponseAt(response, 44_100, 41.2 * 2 ** (index / 12));
    return 20 * Math.log10(Math.hypot(real, imaginary));
  });
  expect(Math.max(...levels) - Math.min(...levels)).toBeLessThan(4);
});

test("an instrument's body answers for 46 ms, with its peak at 1", () => {
  const response = generateBodyIr({ sampleRate: 44_100 });
  // 0.046 * 44,100 is 2028.6, rounded up.
  expect(response.length).toBe(2029);
  expect(Math.max(...response.map(Math.abs))).toBe(1);
  expect(() => generateBodyIr({ sampleRate: Number.NaN })).toThrow("invalid sampleRate: NaN");
});
