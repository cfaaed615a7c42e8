import { expect, test } from "vitest";
import { hannMagnitudeSpectrum } from "../spectrum.ts";
import { renderPedal, renderThrough, sineWave } from "../testing/effects-testing.ts";
import { getPedalModule } from "./pedal-modules.ts";
import { createOctaveUpShifter } from "./shimmer.ts";

const SIZE = 16_384;
const BIN_HZ = 48_000 / SIZE;

/** The strongest tone among those that pass the filter, in decibels below the strongest of all. */
function strongest(sound: Float32Array, accepts: (frequency: number) => boolean = () => true) {
  const spectrum = hannMagnitudeSpectrum(sound.subarray(sound.length - SIZE), SIZE);
  const loudest = Math.max(...spectrum);
  const magnitudes = spectrum.map((magnitude, bin) => (accepts(bin * BIN_HZ) ? magnitude : 0));
  const magnitude = Math.max(...magnitudes);
  return { frequency: magnitudes.indexOf(magnitude) * BIN_HZ, dB: 20 * Math.log10(magnitude / loudest) };
}

test("the highest note of a piano keeps its own overtones through a distortion", async () => {
  const note = 4186;
  const sound = await renderPedal(getPedalModule("distortion", "standard"), { input: sineWave(note) });
  const isForeign = (frequency: number) => Math.abs(frequency / note - Math.round(frequency / note)) > 0.02;
  expect(strongest(sound, isForeign).dB).toBeLessThan(-22);
});

test.each([
  ["overdrive", "standard"],
  ["distortion", "yellow"],
  ["distortion", "fuzz"],
])("a wave that is higher than it is deep leaves the %s %s around its middle", async (category, model) => {
  const [note, octave] = [sineWave(110), sineWave(220)];
  const input = note.map((sample, index) => 0.2 * sample + 0.15 * octave[(index + 54) % octave.length]!);
  const sound = (await renderPedal(getPedalModule(category, model), { input })).subarray(24_000);
  expect(Math.abs(sound.reduce((sum, sample) => sum + sample, 0) / sound.length)).toBeLessThan(0.005);
});

test("the shimmer's shifter raises a note by an octave", async () => {
  const sound = await renderThrough(createOctaveUpShifter, { input: sineWave(440) });
  expect(strongest(sound).frequency).toBeCloseTo(880, -1.5);
});

test.each([
  [-24, 4],
  [-12, 20],
  [-60, 2],
])(
  "quiet notes leave a compressor of %d dB and %d:1 as much louder as its makeup says",
  async (threshold, ratio) => {
    const input = sineWave(440).map((sample) => sample * 1e-4);
    const params = { threshold, ratio, makeup: 6 };
    const sound = await renderPedal(getPedalModule("compressor", "standard"), { params, input });
    const loudest = Math.max(...sound.subarray(24_000));
    expect(20 * Math.log10(loudest / 1e-4)).toBeCloseTo(6, 1);
  },
);

test("each repeat of a delay is quieter than the one before", async () => {
  const click = new Float32Array(480).fill(1);
  const params = { time: 250, feedback: 0.9, tone: 8000, mix: 1 };
  const sound = await renderPedal(getPedalModule("delay", "standard"), {
    params,
    input: click,
    seconds: 1.2,
  });
  const repeats = [0, 1, 2, 3, 4].map((n) => Math.max(...sound.subarray(n * 12_000, n * 12_000 + 6000)));
  for (const n of [2, 3, 4]) expect(repeats[n]! / repeats[n - 1]!).toBeCloseTo(0.9, 1);
});

test.each([
  [0, 1],
  [1, 0],
])("a tremolo of depth %d lets the volume fall to %d", async (depth, lowest) => {
  const steady = new Float32Array(24_000).fill(1);
  const sound = await renderPedal(getPedalModule("modulation", "tremolo"), {
    params: { depth },
    input: steady,
  });
  const settled = sound.subarray(4800);
  expect(Math.min(...settled)).toBeCloseTo(lowest, 2);
  expect(Math.max(...settled)).toBeCloseTo(1, 2);
});
