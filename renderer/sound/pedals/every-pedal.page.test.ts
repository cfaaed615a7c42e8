import { createTranslator } from "@quavrelle/i18n";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { SETTLE_SECONDS } from "../render/band-sound.ts";
import { renderPedal, sineWave } from "../testing/effects-testing.ts";
import { PEDAL_CATEGORIES } from "./pedal-module.ts";
import { isLate, isWide, modelsOf } from "./pedal-modules.ts";

const { t } = createTranslator("en");
const pedals = PEDAL_CATEGORIES.flatMap(modelsOf);
const settings = (end: "min" | "max", paramSpec: (typeof pedals)[number]["paramSpec"]) =>
  Object.fromEntries(paramSpec.map((spec) => [spec.key, spec[end]]));

const peak = (samples: Float32Array, from = 0, to = samples.length) =>
  samples.subarray(from, to).reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);

describe.each(pedals.map((pedal) => [t(pedal.brand.nameKey), pedal] as const))("%s", (name, pedal) => {
  test("has a name and a description", () => {
    expect([name, t(pedal.brand.descriptionKey)]).not.toContainEqual(expect.stringMatching(/^pedal\./));
  });

  test("is late when its category is, and only then", () => {
    const { delay } = pedal.create(new OfflineAudioContext(1, 1, 48_000));
    expect(delay > 0).toBe(isLate(pedal.category));
  });

  test("keeps silence silent", async () => {
    expect(peak(await renderPedal(pedal, { input: new Float32Array(24_000) }))).toBe(0);
  });

  test.each(["min", "max"] as const)("dies away with every knob at its %simum", async (end) => {
    const sampleRate = 8000;
    const output = await renderPedal(pedal, {
      params: settings(end, pedal.paramSpec),
      input: sineWave(440, { seconds: 0.5, sampleRate }),
      seconds: 16,
      sampleRate,
    });
    expect(output.every(Number.isFinite)).toBe(true);
    expect(peak(output)).toBeLessThan(40);
    const half = output.length / 2;
    expect(peak(output, half)).toBeLessThanOrEqual(peak(output, 0, half) * 0.7);
  });

  test("after its memory sounds as if it had heard nothing, whichever knob is at its maximum", async () => {
    const sampleRate = 8000;
    const burst = sineWave(440, { seconds: 0.5, sampleRate });
    for (const params of [{}, ...pedal.paramSpec.map(({ key, max }) => ({ [key]: max }))]) {
      const from = Math.ceil((0.5 + pedal.memoryFor(params) + SETTLE_SECONDS) * sampleRate);
      const playAfter = (before: Float32Array) => {
        const input = new Float32Array(from + 2 * sampleRate);
        input.set(before);
        input.set(burst, from);
        return renderPedal(pedal, { params, input, sampleRate });
      };
      const [alone, after] = await Promise.all([playAfter(new Float32Array(0)), playAfter(burst)]);
      const difference = after.map((sample, i) => sample - alone[i]!);
      expect(peak(difference, from) / peak(alone, from), JSON.stringify(params)).toBeLessThan(1e-4);
    }
  });

  test("stops every source that it started", () => {
    const started = [AudioScheduledSourceNode, AudioBufferSourceNode].map(({ prototype }) =>
      vi.spyOn(prototype, "start"),
    );
    const stopped = vi.spyOn(AudioScheduledSourceNode.prototype, "stop");
    onTestFinished(() => void vi.restoreAllMocks());
    pedal.create(new OfflineAudioContext(1, 1, 48_000)).dispose?.();
    for (const source of started.flatMap(({ mock }) => mock.contexts))
      expect(stopped.mock.contexts).toContain(source);
  });

  if (!isWide(pedal.category))
    test("leaves a sound in the middle there", async () => {
      const context = new OfflineAudioContext(2, 24_000, 48_000);
      const tone = new OscillatorNode(context);
      const { input, output } = pedal.create(context, settings("max", pedal.paramSpec));
      tone.connect(input);
      output.connect(context.destination);
      tone.start();
      const sound = await context.startRendering();
      expect(sound.getChannelData(0)).toEqual(sound.getChannelData(1));
    });

  test("bypassed, passes what it gets", async () => {
    const input = sineWave(440, { seconds: 0.5 });
    const params = settings("max", pedal.paramSpec);
    const output = await renderPedal(pedal, { params, bypass: true, input });
    const error = output.map((sample, i) => sample - input[i]!);
    expect(peak(error, 12_000)).toBeLessThan(1e-4);
  });
});
