/*
 * Runs damaged songs through the repair gate and compares the outcome with a song that was written
 * sound from the start. Each table row patches the same small score twice, once with damage and
 * once with the expected correction, so both sides differ only in the named paths. The remaining
 * tests pin object identity: what needs no repair must come back as the very same record, and
 * input that can't be walked must come back untouched, with errors.
 */
import { expect, test } from "vitest";
import type { SongModel } from "./records/song.ts";
import { repairAndValidate, repairSong } from "./repair.ts";
import { song } from "./testing/notation.ts";
import { deepFreeze } from "./testing/places.ts";
import { richSong } from "./testing/rich-song.ts";
import { withFields } from "./testing/with-fields.ts";

const BEAT = "tracks[0].bars[0].voices[0].beats[0]";
/**
 * Takes pairs, so bend([0, -1], [70, 4]) gives two points, the second with offset 70 and
 * quarterTones 4.
 */
const bend = (...points: [offset: number, quarterTones: number][]) => ({
  type: "bend",
  points: points.map(([offset, quarterTones]) => ({ offset, quarterTones })),
});
const marks = (...types: string[]) => types.map((type) => ({ position: 0, type }));
/**
 * One string per grace step: the first fills `notes`, the others `run`, whose length picks the
 * duration. So grace(9, 1, 0) is a thirtySecond with two run steps, and grace(1) an eighth without
 * a `run` key. A fourth string would leave the duration undefined.
 */
const grace = (...strings: number[]) => {
  const [notes, ...run] = strings.map((string) => [{ string, fret: 0 }]);
  const duration = ["eighth", "sixteenth", "thirtySecond"][run.length];
  return {
    type: "onBeat",
    notes,
    duration,
    ...(run.length > 0 && { run: run.map((step) => ({ notes: step })) }),
  };
};

// A path that the sound column leaves out is expected to be as in the untouched score. Counts go
// by kind and not always by entry: the bend row corrects three points of one note and counts 1,
// while two grace notes on missing strings count 2. In that bend, offset 70 is cut to 60, and the
// 50 after it is raised to 60 because offsets may not run backwards.
test.each<[what: string, broken: Record<string, unknown>, sound: Record<string, unknown>, repairs: object]>([
  [
    "fields of a wrong kind",
    {
      title: "a".repeat(10_001),
      pageTexts: [{ slot: "header", element: "title" }],
      "masterBars[0].tempoChanges": [{ position: 0, bpm: 1e308 }, null],
      "tracks[0].color": 5,
      "tracks[0].isMute": 1,
      "tracks[0].bars[0].soundChanges": [{ position: 1e308, midiProgram: 1 }],
      [`${BEAT}.strum`]: { speed: "slow" },
      [`${BEAT}.notes[0].harmonic`]: { type: "unheard of" },
      [`${BEAT}.notes[0].slide`]: { out: "sideways" },
    },
    {
      title: "a".repeat(10_000),
      "masterBars[0].tempoChanges": [{ position: 0, bpm: 10_000 }],
      "tracks[0].isMute": true,
      "tracks[0].bars[0].soundChanges": [{ position: 1, midiProgram: 1 }],
      [`${BEAT}.notes[0].harmonic`]: { type: "natural" },
    },
    { fields: 10 },
  ],
  [
    "more entries than any list has",
    { "masterBars[0].tempoChanges": Array(1001).fill({ position: 0, bpm: 90 }) },
    { "masterBars[0].tempoChanges": Array(1000).fill({ position: 0, bpm: 90 }) },
    { fields: 1 },
  ],
  ["layout counts", { systemsLayout: [2, 0, 1] }, { systemsLayout: [2, 1] }, { "systems-layout": 1 }],
  [
    "a layout with nothing left",
    { "tracks[0].systemsLayout": [0], "tracks[0].defaultSystemsLayout": 0 },
    {},
    { "systems-layout": 2 },
  ],
  ["system breaks", { systemBreaks: [3, 3, 0, 12, 1] }, { systemBreaks: [1, 3] }, { "system-breaks": 1 }],
  [
    "a note on a missing string",
    { [`${BEAT}.notes`]: [{ string: 7, fret: 1 }], [`${BEAT}.computedBeamDirection`]: "up" },
    { [`${BEAT}.notes`]: [], [`${BEAT}.isRest`]: true },
    { "string-out-of-range": 1 },
  ],
  [
    "grace notes on missing strings",
    { [`${BEAT}.grace`]: grace(9, 1, 0) },
    { [`${BEAT}.grace`]: grace(1) },
    { "string-out-of-range": 2 },
  ],
  ["no grace note left", { [`${BEAT}.grace`]: grace(9) }, {}, { "string-out-of-range": 1 }],
  [
    "one string twice in a beat",
    { [`${BEAT}.notes`]: [5, 1, 7].map((fret, index) => ({ string: index === 1 ? 2 : 1, fret })) },
    { [`${BEAT}.notes`]: [5, 1].map((fret, index) => ({ string: index + 1, fret })) },
    { "duplicate-notes": 1 },
  ],
  [
    "bend points",
    { [`${BEAT}.notes[0].bend`]: bend([0, -1], [70, 4], [50, 99]) },
    { [`${BEAT}.notes[0].bend`]: bend([0, 0], [60, 4], [60, 12]) },
    { "bend-points": 1 },
  ],
  [
    "whammy points",
    { [`${BEAT}.whammy`]: { type: "dip", points: [{ offset: null, value: -40 }] } },
    { [`${BEAT}.whammy`]: { type: "dip", points: [{ offset: 0, value: -32 }] } },
    { "whammy-points": 1 },
  ],
  ["an empty whammy", { [`${BEAT}.whammy`]: { type: "dip", points: [] } }, {}, { "whammy-points": 1 }],
  [
    "sustain marks",
    {
      "tracks[0].bars[0].sustainPedals": marks("down", "down"),
      "tracks[0].bars[1].sustainPedals": marks("up", "up"),
    },
    { "tracks[0].bars[0].sustainPedals": marks("down"), "tracks[0].bars[1].sustainPedals": marks("up") },
    { "sustain-pedals": 2 },
  ],
])("repairs %s", (_, broken, sound, counts) => {
  // Four bars, which is why the break at 12 in the system breaks row falls outside the song.
  const before = song("w | w | w | w");
  // Frozen input makes a write to it throw. repairSong catches that and reports no repairs, so
  // such a slip shows up in the comparisons below.
  const { song: repaired, repairs, errors } = repairAndValidate(deepFreeze(withFields(before, broken)));
  // Strict equality tells a key set to undefined from a missing key, so dropped fields have to be
  // gone altogether.
  expect(repaired).toStrictEqual(withFields(before, sound));
  expect(Object.fromEntries(repairs.map(({ kind, count }) => [kind, count]))).toEqual(counts);
  expect(errors).toEqual([]);
});

// Identity is the proof here: an equal copy would fail, and the second call must return the
// remembered result object.
test("a sound song comes back as it is, and is judged only once", () => {
  const result = repairAndValidate(richSong);
  expect(result.song).toBe(richSong);
  expect(result.repairs).toEqual([]);
  expect(repairAndValidate(richSong)).toBe(result);
});

// The pedal starts up, so the lone "up" in the first bar is dropped and that bar replaced. Its
// neighbour and the master bars must keep their identity, because remembered results are found by
// record.
test("only the damaged bar gets a new record", () => {
  const before = withFields(song("w | w"), { "tracks[0].bars[0].sustainPedals": marks("up") });
  const { song: repaired } = repairSong(before);
  expect(repaired.tracks[0]!.bars[1]).toBe(before.tracks[0]!.bars[1]);
  expect(repaired.masterBars).toBe(before.masterBars);
});

// Every case sits in an array of its own, since a row is spread into the arguments. null and 5
// can't be keys of a WeakMap and so take the path without memory.
test.each([[null], [5], [{ tracks: [null] }], [withFields(song("w"), { [`${BEAT}.notes`]: [null] })]])(
  "what cannot be walked is left to the errors: %j",
  (broken) => {
    const { song: unchanged, repairs, errors } = repairAndValidate(broken as unknown as SongModel);
    expect(unchanged).toBe(broken);
    expect(repairs).toEqual([]);
    expect(errors.length).toBeGreaterThan(0);
  },
);
