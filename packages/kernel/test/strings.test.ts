import { expect, test } from "vitest";
import { centsOff, level, offset, peak, steepest } from "./measure.ts";
import { hz, newKernel, play, pluck, wholePluck } from "./play.ts";

const kernel = newKernel();
const FINGER_BASS = 9;
const SECOND = 48000;

test.each([44100, 48000])("strings are in tune at %i Hz", (rate) => {
  for (let key = 28; key <= 88; key += 5) {
    const note = { key, rate, sound: key < 40 ? FINGER_BASS : 0 };
    for (const samples of [play(kernel, note), wholePluck(kernel, note)])
      expect(
        Math.abs(centsOff(samples, rate, hz(key), 0.3, key < 76 ? 1.3 : 0.8)),
        `key ${key}`,
      ).toBeLessThan(2);
  }
});

test("a bend arrives within 100 ms, without a click", () => {
  const plain = steepest(play(kernel, { key: 57 }));
  const bent = play(kernel, { key: 57, events: [[0.5, (k) => k.rt_bend(0, 2)]] });
  expect(Math.abs(centsOff(bent, SECOND, hz(59), 0.6, 0.8))).toBeLessThan(3);
  expect(steepest(bent.subarray(0.4 * SECOND))).toBeLessThan(3 * plain);
});

test("a bend before the note is heard holds from its start", () => {
  const bent = play(kernel, { key: 57, velocity: 0.5, events: [[0, (k) => k.rt_bend(0, 2)]] });
  expect(Math.abs(centsOff(bent, SECOND, hz(59), 0.03, 0.09))).toBeLessThan(10);
});

test.each([
  ["a note", 0.04, 0.3],
  ["a staccato note", 0.012, 0.09],
])("%s that is let go falls by 60 dB and frees its slot", (_, timeConstant, seconds) => {
  for (const key of [40, 64]) {
    const released = play(kernel, { key, events: [[0.5, (k) => k.rt_release(0, timeConstant)]] });
    const before = level(released, SECOND, 0.4, 0.5);
    expect(level(released, SECOND, 0.5 + seconds, 0.55 + seconds)).toBeLessThan(before - 60);
    expect(kernel.rt_active_mask()).toBe(0);
  }
});

test("a second pluck makes a sounding string louder", () => {
  const once = play(kernel, { key: 57, seconds: 2.5 });
  const twice = play(kernel, { key: 57, seconds: 2.5, events: [[2, (k) => k.rt_reexcite(0, 0.5)]] });
  expect(level(twice, SECOND, 2, 2.1)).toBeGreaterThan(level(once, SECOND, 2, 2.1) + 3);
});

test("the tone filter takes the highs and gives them back", () => {
  const wanted = play(kernel, { key: 40 });
  const filtered = play(kernel, {
    key: 40,
    events: [
      [0, (k) => k.rt_set_tone(0, 300)],
      [0.5, (k) => k.rt_set_tone(0, Number.NaN)],
    ],
  });
  expect(steepest(filtered.subarray(0, 0.5 * SECOND))).toBeLessThan(0.2 * steepest(wanted));
  expect(level(filtered, SECOND, 1, 1.4)).toBeCloseTo(level(wanted, SECOND, 1, 1.4), 1);
});

test("a string moves around its middle", () => {
  for (const sound of [0, 7, FINGER_BASS])
    for (const key of [45, 64, 83]) {
      const samples = play(kernel, { key, sound, seconds: 0.6 });
      expect(offset(samples.subarray(0.1 * SECOND, 0.5 * SECOND)), `sound ${sound}, key ${key}`).toBeLessThan(
        1e-3 * peak(samples),
      );
    }
});

test("a note is about as loud as any other, wherever on the neck it lies", () => {
  for (const [sound, lowest, highest] of [
    [0, 40, 84],
    [7, 40, 84],
    [FINGER_BASS, 28, 64],
  ] as const) {
    const keys = Array.from({ length: highest - lowest + 1 }, (_, index) => lowest + index);
    const levels = keys.map((key) => level(play(kernel, { key, sound, seconds: 0.5 }), SECOND, 0, 0.5));
    expect(Math.max(...levels) - Math.min(...levels), `sound ${sound}`).toBeLessThan(5);
  }
});

test("all keys, ways of playing and forces stay finite and below full scale", () => {
  for (const rate of [8000, 48000, 192000])
    for (let key = 0; key < 128; key += rate === 48000 ? 1 : 9)
      for (let variant = 0; variant < 7; variant++)
        for (const velocity of [0, 1]) {
          const highest = peak(play(kernel, { key, variant, velocity, rate, seconds: 0.08, seed: key * 3 }));
          expect(highest, `key ${key}, variant ${variant}, ${rate} Hz`).toBeLessThan(1);
        }
});

test("every sound stays below full scale, however hard and wherever it is plucked", () => {
  for (let sound = 0; sound < kernel.sound_override_len(); sound++)
    for (let key = 28; key <= 100; key += 3)
      for (let variant = 0; variant < 7; variant++) {
        const highest = peak(
          play(kernel, { key, sound, variant, velocity: 1, seconds: 0.04, seed: key * 3 }),
        );
        expect(highest, `sound ${sound}, key ${key}, variant ${variant}`).toBeLessThan(1);
      }
});

test.each([Number.NaN, Number.POSITIVE_INFINITY, -1])(
  "%d wherever a number is asked for breaks nothing",
  (odd) => {
    kernel.rt_init(SECOND);
    kernel.rt_pluck(0, odd, odd, odd, odd, odd, odd, odd, odd, odd, odd, odd, odd, odd, odd);
    kernel.rt_pluck(1, 220, 1, 1, 9000, 1, -1, 0, 0, odd, odd, odd, odd, odd, odd);
    kernel.rt_bend(1, odd);
    kernel.rt_set_tone(1, odd);
    kernel.rt_reexcite(1, odd);
    const left = new Float32Array(kernel.memory.buffer, kernel.rt_scratch_ptr(), 512);
    for (const step of [() => kernel.rt_release(1, odd), () => undefined]) {
      kernel.rt_clear_scratch(1);
      for (const slot of [0, 1]) kernel.rt_render(slot, 0, 0, 512, 1, 1);
      expect(peak(left)).toBeLessThan(1);
      step();
    }
  },
);

test("a string that nobody lets go ends in exact silence", () => {
  kernel.rt_init(SECOND);
  [28, 40, 64, 88].forEach((key, slot) => {
    pluck(kernel, slot, { key, sound: key < 40 ? FINGER_BASS : 0 });
  });
  const left = new Float32Array(kernel.memory.buffer, kernel.rt_scratch_ptr(), 512);
  for (let frame = 0; frame < 30 * SECOND; frame += 512) {
    kernel.rt_clear_scratch(1);
    for (let slot = 0; slot < 4; slot++) kernel.rt_render(slot, 0, 0, 512, 1, 1);
  }
  expect(kernel.rt_active_mask()).toBe(0);
  expect(peak(left)).toBe(0);
});

test("equal plucks are equal, also when they are rendered in pieces", () => {
  const whole = play(kernel, { key: 45, seed: 135 });
  const pieces = [0.1, 0.1003, 0.25].map((time) => [time, () => undefined] as const);
  expect(play(kernel, { key: 45, seed: 135, events: pieces })).toEqual(whole);
  const takes = [135, 136, 137].map((seed) => level(play(kernel, { key: 45, seed }), SECOND, 0, 0.01));
  expect(new Set(takes.map((take) => take.toFixed(1))).size).toBe(3);
});

test("whole plucks of every key come at any rate, and no later than a player can wait", () => {
  for (const rate of [8000, 44100, 192000])
    for (let key = 20; key <= 108; key += 8) {
      const samples = wholePluck(kernel, { key, rate });
      expect(samples.length).toBeGreaterThan(0.3 * rate);
      expect(samples.length).toBeLessThan(5 * rate);
      expect(peak(samples)).toBeLessThan(1);
      expect(Math.abs(samples.at(-1)!)).toBeLessThan(0.001);
    }
});
