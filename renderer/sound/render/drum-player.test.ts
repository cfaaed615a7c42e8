/*
 * Mixes drum hits with sounds from the real string kernel and checks the left channel. Hits are
 * rendered in consecutive pieces into one buffer, and the results are compared with each other, so
 * no stored samples are needed.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { instantiateThrumwellString } from "../kernel/string-kernel.ts";
import { type DrumHit, DrumPlayer } from "./drum-player.ts";

const RATE = 44_100;
const OPEN_HAT = 46;
const CLOSED_HAT = 42;
const kernel = await instantiateThrumwellString(
  readFileSync(new URL("../../../packages/kernel/build/thrumwellString.wasm", import.meta.url)),
);

const hitAt = (frame: number, drum = 36): DrumHit => ({
  at: frame / RATE,
  drum,
  velocity: 1,
  seed: 1,
  gain: 1,
  pan: 0,
});

/** The left channel of the hits, rendered in pieces that end at these frames. */
function rendered(hits: readonly DrumHit[], ...ends: readonly number[]): Float32Array {
  const player = new DrumPlayer(kernel, RATE, hits);
  const channels = [0, 1].map(() => new Float32Array(ends.at(-1)!));
  let start = 0;
  for (const end of ends) {
    const [left, right] = channels.map((samples) => samples.subarray(start, end));
    player.render([left!, right!], start);
    start = end;
  }
  return channels[0]!;
}

const peakOf = (samples: Float32Array) =>
  samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);

test("a hit between two frames sounds there, and goes on from piece to piece", () => {
  const onFrame = rendered([hitAt(1000)], 4000);
  // At 1000.5 the first frame is 1001 with an offset of 0.5, so each sample lies halfway between
  // two neighbours of the hit on frame 1000. The first piece ends at 1001, before the hit has
  // written anything: the player has to keep it for the next piece.
  const between = rendered([hitAt(1000.5)], 1001, 2000, 4000);
  for (const frame of [1001, 1500, 2000, 3000])
    expect(between[frame]).toBeCloseTo((onFrame[frame - 1]! + onFrame[frame]!) / 2, 5);
});

test("the next hi-hat ends the one before, which is silent a moment later", () => {
  const open = rendered([hitAt(0, OPEN_HAT)], RATE);
  const both = rendered([hitAt(0, OPEN_HAT), hitAt(10_000, CLOSED_HAT)], RATE);
  const closed = rendered([hitAt(10_000, CLOSED_HAT)], RATE);
  // Taking away the closed hat leaves what the open one adds. By 2,500 frames after the choke,
  // about 57 ms, that must be gone.
  const left = both.map((sample, frame) => sample - closed[frame]!);
  expect(peakOf(left.subarray(0, 10_000))).toBe(peakOf(open.subarray(0, 10_000)));
  expect(peakOf(open.subarray(12_500))).toBeGreaterThan(0.01);
  expect(peakOf(left.subarray(12_500))).toBeLessThan(1e-6);
});
