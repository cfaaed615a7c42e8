import { expect, test } from "vitest";
import { level, peak } from "./measure.ts";
import { drumHit, newKernel } from "./play.ts";

const kernel = newKernel();

test("any key, force and rate gives a hit that starts at once and ends softly", () => {
  for (const rate of [8000, 48000, 192000])
    for (const key of [-1, 0, 27, 33, 34, ...Array.from({ length: 50 }, (_, i) => 35 + i), 127, 100_000]) {
      const samples = drumHit(kernel, key, 1, key * 3 + 1, rate);
      const name = `key ${key}, ${rate} Hz`;
      expect(peak(samples), name).toBeGreaterThan(0.1);
      expect(peak(samples), name).toBeLessThan(1);
      expect(peak(samples.subarray(0, 0.004 * rate)), name).toBeGreaterThan(0.02);
      expect(Math.abs(samples.at(-1)!), name).toBeLessThan(0.001);
    }
});

test("a softer kick is quieter, and its beater more so than its skin", () => {
  const clicks = (samples: Float32Array) =>
    level(
      samples.map((sample, i) => sample - (samples[i - 1] ?? 0)),
      48000,
      0,
      0.004,
    );
  const [loud, soft] = [drumHit(kernel, 36, 1), drumHit(kernel, 36, 0.25)];
  expect(peak(soft)).toBeLessThan(0.4 * peak(loud));
  expect(clicks(loud) - clicks(soft)).toBeGreaterThan(
    level(loud, 48000, 0.03, 0.1) - level(soft, 48000, 0.03, 0.1) + 3,
  );
});

test("a kick is also heard where its lowest tone isn't", () => {
  const kick = drumHit(kernel, 36, 1);
  const strengthAt = (hz: number) => {
    const angles = Array.from({ length: 9600 }, (_, i) => (2 * Math.PI * hz * i) / 48000);
    const sum = (wave: (angle: number) => number) =>
      angles.reduce((total, angle, i) => total + kick[i]! * wave(angle), 0);
    return Math.hypot(sum(Math.sin), sum(Math.cos));
  };
  expect(strengthAt(130)).toBeGreaterThan(strengthAt(50) / 10);
});

test.each([36, 37, 45, 42, 49, 51])("no stroke on key %i is louder than the others", (key) => {
  const strokes = Array.from({ length: 7 }, (_, seed) => level(drumHit(kernel, key, 1, seed), 48000, 0, 0.2));
  expect(Math.max(...strokes) - Math.min(...strokes)).toBeLessThan(1);
});

test("equal hits are equal, other seeds are other takes", () => {
  expect(drumHit(kernel, 38, 1, 115)).toEqual(drumHit(kernel, 38, 1, 115));
  expect(drumHit(kernel, 38, 1, 115)).not.toEqual(drumHit(kernel, 38, 1, 116));
});
