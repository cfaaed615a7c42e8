import { expect, test } from "vitest";
import type { InstrumentVoiceSource } from "./oscillator-source.ts";
import { familyOfProgram } from "./recipes.ts";
import { createInstrumentRouter, VoicePool } from "./voice-pool.ts";
import {
  clampMidiKey,
  pitchMakeupGain,
  type VoiceSource,
  variantOf,
  velocityToneCutoffHz,
} from "./voice-source.ts";

/** Notes by their key, and what happens to them. */
function createSource() {
  const log: string[] = [];
  const source: VoiceSource = {
    type: "karplus",
    start: ({ midiKey, atTime, channel }) => {
      log.push(`${midiKey} starts at ${atTime} on ${channel}`);
      return {
        stop: (time) => log.push(`${midiKey} stops at ${time}`),
        bend: (semitones) => log.push(`${midiKey} bends to ${semitones}`),
      };
    },
  };
  return { source, log };
}

/** A pool, and what its source is told. */
function createPool(mutedChannel?: number) {
  const { source, log } = createSource();
  const isMuted = (channel: number) => channel === mutedChannel;
  return { pool: new VoicePool(source, () => 9, isMuted), log };
}

test("the strings of a chord sound one after the other, and end so", () => {
  const { source, log } = createSource();
  const { start } = createInstrumentRouter(source, {} as InstrumentVoiceSource, {
    programs: new Map(),
    instruments: new Map(),
  });
  const strike = (midiKey: number, atTime: number, channel = 0) =>
    start({ midiKey, velocity: 1, atTime, channel });
  strike(40, 1);
  strike(47, 1).stop(2);
  strike(28, 1, 1);
  strike(52, 1);
  strike(40, 2);
  expect(log).toEqual([
    "40 starts at 1 on 0",
    "47 starts at 1.0035 on 0",
    "47 stops at 2.0035",
    "28 starts at 1 on 1",
    "52 starts at 1.007 on 0",
    "40 starts at 2 on 0",
  ]);
});

test("a voice id holds one note, on the channel that it begins with", () => {
  const { pool, log } = createPool();
  pool.noteOn("12:a", 60, 1, 1);
  pool.noteOn("12:a", 62, 1, 2);
  pool.noteOn("x", 64, 1);
  pool.pitchBend("12:a", 0.5, 3);
  pool.noteOff("12:a", 4);
  pool.noteOff("12:a", 5);
  pool.pitchBend("12:a", 1, 6);
  expect(log).toEqual([
    "60 starts at 1 on 12",
    "60 stops at 2",
    "62 starts at 2 on 12",
    "64 starts at 9 on 0",
    "62 bends to 0.5",
    "62 stops at 4",
  ]);
});

test("a note that is asked to end before it begins, as when the song gets faster, is short", () => {
  const { pool, log } = createPool();
  pool.noteOn("0:a", 60, 1, 2);
  pool.noteOff("0:a", 1.9);
  expect(log).toEqual(["60 starts at 2 on 0", "60 stops at 2.04"]);
});

test("the 25th note ends the one that began first", () => {
  const { pool, log } = createPool();
  for (let index = 0; index < 24; index++) pool.noteOn(`0:${index}`, 40 + index, 1, index === 5 ? 1 : 2);
  log.length = 0;
  pool.noteOn("0:new", 70, 1, 3);
  expect(log).toEqual(["45 stops at 3", "70 starts at 3 on 0"]);
  pool.noteOn("0:new", 71, 1, 4);
  expect(log.slice(2)).toEqual(["70 stops at 4", "71 starts at 4 on 0"]);
});

test("six guitars that strike their strings at once are all heard, on at least three each, and so is a long bass", () => {
  const { pool, log } = createPool();
  pool.noteOn("7:bass", 70, 1, 0);
  for (const guitar of [1, 2, 3, 4, 5, 6])
    for (const string of [1, 2, 3, 4, 5, 6]) pool.noteOn(`${guitar}:${string}`, 10 * guitar + string, 1, 1);
  const lost = [1, 2, 3, 4, 5, 6, 7].map(
    (guitar) => log.filter((line) => line.startsWith(`${guitar}`) && line.includes("stops")).length,
  );
  expect(Math.max(...lost)).toBeLessThanOrEqual(3);
  expect(lost.at(-1)).toBe(0);
});

test("notes of a muted channel give way to all others, and end none of them", () => {
  const { pool, log } = createPool(1);
  for (let index = 0; index < 23; index++) pool.noteOn(`0:${index}`, 40, 1, 1);
  pool.noteOn("1:a", 50, 1, 2);
  log.length = 0;
  pool.noteOn("0:new", 60, 1, 3);
  pool.noteOn("1:b", 51, 1, 4);
  expect(log).toEqual(["50 stops at 3", "60 starts at 3 on 0"]);
});

test.each([
  [{}, "standard"],
  [{ staccato: true, letRing: true }, "standard"],
  [{ dead: true, harmonic: "natural" }, "dead"],
  [{ palmMute: true, tap: true }, "palmMute"],
] as const)("a note played with %j is plucked as %s", (articulation, variant) => {
  expect(variantOf(articulation)).toBe(variant);
});

test("soft plucks are dull, and high strings are lifted by at most 1 dB", () => {
  expect([0, 0.5, 2].map(velocityToneCutoffHz)).toEqual([1800, expect.closeTo(4024.92), 9000]);
  expect([330, 440, 2000, Number.NaN].map(pitchMakeupGain)).toEqual([
    1,
    expect.closeTo(1.049),
    expect.closeTo(1.122),
    1,
  ]);
  expect([19.4, 64.5, 120].map(clampMidiKey)).toEqual([20, 65, 108]);
});

test.each([
  [0, "struckString"],
  [24, "pluckedString"],
  [39.9, "pluckedString"],
  [46.9, "pluckedString"],
  [47, "mallet"],
  [109, "pipe"],
  [119, "mallet"],
  [120, "pluckedString"],
  [-1, "pluckedString"],
  [Number.NaN, "pluckedString"],
])("program %d is a %s", (program, family) => {
  expect(familyOfProgram(program)).toBe(family);
});
