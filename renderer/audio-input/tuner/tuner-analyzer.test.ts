import { expect, test } from "vitest";
import type { FrameMode } from "../audio-input-store.ts";
import { hear } from "../testing/hear.ts";
import { playPlucks } from "../testing/plucks.ts";
import { TunerAnalyzer } from "./tuner-analyzer.ts";

test.each<[string, number, number, FrameMode]>([
  ["B0", 23, 0, "low"],
  ["E1", 28, -14, "low"],
  ["A1", 33, 0, "standard"],
  ["E2", 40, 7, "standard"],
  ["G3", 55, -30, "standard"],
  ["E4", 64, 0, "standard"],
])("%s is read to a cent or two, and steadily", (_, midi, cents, frameMode) => {
  const samples = playPlucks([{ at: 0.1, midi, cents, level: 0.5 }], 2);
  const readings = hear(samples, (input) => {
    const analyzer = new TunerAnalyzer(input, frameMode, 440);
    return (seconds) => ({ seconds, reading: analyzer.analyze().reading });
  })
    .filter(({ seconds }) => seconds > 0.4)
    .map(({ reading }) => reading!);
  const heard = readings.map((reading) => reading.cents);
  expect(new Set(readings.map((reading) => reading.midi))).toEqual(new Set([midi]));
  expect(Math.max(...heard.map((value) => Math.abs(value - cents)))).toBeLessThan(2);
  expect(Math.max(...heard) - Math.min(...heard)).toBeLessThan(2);
});
