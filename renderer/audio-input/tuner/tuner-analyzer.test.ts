/*
 * Plays synthetic plucks to the analyzer and checks its pitch for error and jitter. The lamp rules
 * get computed frequencies on a clock of plain numbers instead, going from `stringsInTune` through
 * the hold into the store, so no sound or waiting is involved.
 */
import { expect, test } from "vitest";
import { frequencyOfMidi } from "../analysis/pitch.ts";
import type { FrameMode } from "../audio-input-store.ts";
import { tunerStore } from "../input-stores.ts";
import { hear } from "../testing/hear.ts";
import { playPlucks } from "../testing/plucks.ts";
import { createTunedHold, stringsInTune, TunerAnalyzer } from "./tuner-analyzer.ts";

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
  // Readings up to 0.4 s are dropped, 0.3 s after the pluck, so a null reading later than that
  // makes this line throw.
  const heard = readings.map((reading) => reading.cents);
  // This also catches an empty list: `Math.max()` of nothing is −Infinity, which would pass both
  // limits below.
  expect(new Set(readings.map((reading) => reading.midi))).toEqual(new Set([midi]));
  expect(Math.max(...heard.map((value) => Math.abs(value - cents)))).toBeLessThan(2);
  // Tighter than the check above, which alone would let readings swing by almost 4 cents.
  expect(Math.max(...heard) - Math.min(...heard)).toBeLessThan(2);
});

const STANDARD = [40, 45, 50, 55, 59, 64];

test.each([
  ["in tune for a while", [[64, 2, 600]], [5]],
  ["for too short a while", [[64, 2, 500]], []],
  ["another note, in tune with itself", [[63, 0, 2000]], []],
  [
    "gone flat",
    [
      [64, 0, 600],
      [64, -20, 600],
    ],
    [],
  ],
  [
    "nearly right",
    [
      [64, 0, 600],
      [64, -4, 2000],
      [63, 10, 2000],
    ],
    [5],
  ],
  [
    "then the next string",
    [
      [64, 0, 600],
      [59, 1, 600],
    ],
    [4, 5],
  ],
])("the lamps tell which strings are tuned: %s", (_, played, lamps) => {
  // The store outlives a row, so going through an empty tuning makes STANDARD a change each time.
  tunerStore.syncTunedFor([]);
  tunerStore.syncTunedFor(STANDARD);
  const hold = createTunedHold();
  let now = 0;
  for (const [midi, cents, milliseconds] of played) {
    const strings = stringsInTune(frequencyOfMidi(midi! + cents! / 100, 440), STANDARD, 440);
    // The first call starts the span and the second, after `now` has moved, measures it: 500 ms
    // falls short of the hold's 600.
    tunerStore.markTuned(hold(strings, now));
    now += milliseconds!;
    tunerStore.markTuned(hold(strings, now));
  }
  expect(tunerStore.getState().tunedStrings).toEqual(lamps);
});
