/*
 * Plays synthetic plucks, noise and hum to a CaptureAnalyzer and checks which notes it reports,
 * when, and with what string stiffness. Samples go through `hear`, which gets a callback that
 * builds the analyzer on its input and returns the function to poll; the analyses of the polls are
 * then flattened and those without a note dropped. An extra, missing or misplaced note therefore
 * changes the compared list.
 */
import { expect, test } from "vitest";
import { hear } from "../testing/hear.ts";
import { createNoise, type Pluck, playPlucks, SAMPLE_RATE } from "../testing/plucks.ts";
import { CaptureAnalyzer, type CaptureOptions } from "./capture-analyzer.ts";

/**
 * Options given here replace the default as a whole, so a caller that still wants a lowest note
 * must name it again.
 */
const notesIn = (samples: Float32Array, options: CaptureOptions = { lowestMidi: 40 }) =>
  hear(samples, (input) => {
    // Built once per recording, outside the polled function: the last onset and the pending attack
    // must survive from one call to the next.
    const analyzer = new CaptureAnalyzer(input, options);
    return () => analyzer.analyze();
  })
    .flat()
    .flatMap(({ note }) => note ?? []);

const scale = Array.from({ length: 20 }, (_, index) => 40 + Math.round((index * 36) / 19));
/**
 * Levels cycle through 0.25, 0.35, 0.45, 0.30 and 0.40, so a pluck may be softer than the one
 * still ringing.
 */
const evenly = (keys: readonly number[], gap: number): readonly Pluck[] =>
  keys.map((midi, index) => ({ at: 0.3 + index * gap, midi, level: 0.25 + ((index * 7) % 5) / 20 }));

// Since 7 and 20 share no factor, the leaps visit all 20 notes once.
test.each<[string, readonly number[]]>([
  ["upwards", scale],
  ["downwards", scale.toReversed()],
  ["in leaps", scale.map((_, index) => scale[(index * 7) % 20]!)],
  ["one note again and again", scale.map(() => 52)],
])("each pluck is one note: %s", (_, keys) => {
  const plucks = evenly(keys, 0.4);
  const notes = notesIn(playPlucks(plucks, 8.5));
  expect(notes.map(({ midi }) => midi)).toEqual(keys);
  notes.forEach(({ at, onsetAt }, index) => {
    // The onset may be off either way, but the note must also be confirmed within 0.1 s of the
    // pluck.
    expect(Math.abs(onsetAt - plucks[index]!.at)).toBeLessThan(0.025);
    expect(at - plucks[index]!.at).toBeLessThan(0.1);
  });
});

test.each([
  ["a scale downwards", [64, 62, 60, 59, 57, 55, 53, 52, 50, 48, 47, 45, 43, 41, 40]],
  ["a broken chord", [48, 52, 55, 60, 64, 60, 55, 52, 48, 52, 55, 60, 64]],
])("open strings ring on, and only what is plucked is a note: %s", (_, keys) => {
  const isOpen = (midi: number) => [40, 45, 50, 55, 59, 64].includes(midi);
  const plucks = evenly(keys, 0.5).map((pluck, index) => {
    const again = keys.indexOf(pluck.midi, index + 1);
    // A stopped note ends 10 ms before the next pluck, an open one 10 ms before its own next
    // pluck, or after the last key. In the chord, 55 at index 2 returns at index 6: it rings until
    // 3.29 and is plucked at 3.3.
    const end = !isOpen(pluck.midi) ? index + 1 : again < 0 ? keys.length : again;
    return { ...pluck, until: 0.29 + end * 0.5 };
  });
  expect(notesIn(playPlucks(plucks, 8)).map(({ midi }) => midi)).toEqual(keys);
});

test("fast repeated notes are all heard", () => {
  // The gap of 0.125 s is just above RETRIGGER_SECONDS, below which the same note counts as one
  // attack heard twice.
  const keys = Array<number>(16).fill(40);
  expect(notesIn(playPlucks(evenly(keys, 0.125), 2.5)).map(({ midi }) => midi)).toEqual(keys);
});

test("what a finger plucks out of silence is heard, wherever it falls between two readings", () => {
  const plucks = Array.from({ length: 16 }, (_, index) => {
    // The odd step shifts each pluck against the hops.
    const at = 0.2 + index * 0.301;
    return { at, midi: 57, level: 0.1, rise: 0.02, until: at + 0.15 };
  });
  expect(notesIn(playPlucks(plucks, 5.2))).toHaveLength(16);
});

test("a busy page hears afterwards what it has missed", () => {
  const keys = [40, 52, 57, 64, 45];
  let calls = 0;
  const heard = hear(playPlucks(evenly(keys, 0.2), 1.5), (input) => {
    const analyzer = new CaptureAnalyzer(input, { lowestMidi: 40 });
    // Nineteen of 20 calls are skipped, so `analyze` must return the frames of all the hops in
    // between.
    return () => (calls++ % 20 === 0 ? analyzer.analyze() : []);
  });
  expect(heard.flat().flatMap(({ note }) => note?.midi ?? [])).toEqual(keys);
});

test("an interface with a high sample rate hears the low strings, too", () => {
  const usual = playPlucks(evenly([40, 45], 0.5), 1.5);
  // Doubling every sample keeps pitch and duration at twice the rate.
  const twice = Float32Array.from({ length: 2 * usual.length }, (_, index) => usual[Math.floor(index / 2)]!);
  const heard = hear(
    twice,
    (input) => {
      const analyzer = new CaptureAnalyzer(input, { lowestMidi: 40 });
      return () => analyzer.analyze();
    },
    2 * SAMPLE_RATE,
  );
  expect(heard.flat().flatMap(({ note }) => note?.midi ?? [])).toEqual([40, 45]);
});

test("a bass is heard with longer frames", () => {
  const keys = [23, 28, 31, 33, 36, 43, 38, 28];
  const samples = playPlucks(evenly(keys, 0.6), 5.2);
  // `lowestMidi` takes precedence over the 20 Hz of the low mode: the search reaches down to note
  // 22.
  expect(notesIn(samples, { lowestMidi: 23, frameMode: "low" }).map(({ midi }) => midi)).toEqual(keys);
});

test("a note that rings on stays one", () => {
  const notes = [40, 47, 64, 76].flatMap((midi) => notesIn(playPlucks([{ at: 0.2, midi }], 3)));
  expect(notes.map(({ midi }) => midi)).toEqual([40, 47, 64, 76]);
});

const SECONDS = 5;
const sound = (at: (seconds: number) => number) =>
  Float32Array.from({ length: SECONDS * SAMPLE_RATE }, (_, index) => at(index / SAMPLE_RATE));
const sine = (hz: number, seconds: number) => Math.sin(2 * Math.PI * hz * seconds);

/** Noise through a resonance that glides as a finger does along a wound string, every half second. */
function squeaks(): Float32Array {
  const noise = createNoise();
  const radius = 0.993;
  let one = 0;
  let two = 0;
  return sound((seconds) => {
    // The glide takes 0.3 s, from 300 Hz up to 2800 and back; then `way` stays 1 and the noise
    // fades to nothing.
    const way = Math.min(1, (seconds % 0.5) / 0.3);
    const turn = (2 * Math.PI * (300 + 2500 * Math.sin(Math.PI * way))) / SAMPLE_RATE;
    const next =
      0.05 * Math.sin(Math.PI * way) * noise() + 2 * radius * Math.cos(turn) * one - radius ** 2 * two;
    // The older value must be saved before `one` is overwritten.
    two = one;
    one = next;
    return next;
  });
}

test("noise, hum and squeaks are no notes", () => {
  const noise = createNoise();
  expect(notesIn(sound(() => 0.1 * noise()))).toEqual([]);
  expect(notesIn(sound((s) => 0.05 * (sine(50, s) + sine(100, s) + 0.5 * sine(150, s))))).toEqual([]);
  expect(notesIn(squeaks())).toEqual([]);
});

test("a string is known by its stiffness, wherever it is stopped", () => {
  const expected = [0.0000115, 0.000053, 0.00027];
  const plucks = expected.map((inharmonicity, index) => ({ at: 0.2 + index * 0.5, midi: 64, inharmonicity }));
  notesIn(playPlucks(plucks, 1.7, 30)).forEach(({ inharmonicity }, index) => {
    // The logarithm allows a factor of about 1.5 either way; the expected values lie more than
    // four times apart, so strings can't be confused.
    expect(Math.abs(Math.log(inharmonicity!.b / expected[index]!))).toBeLessThan(0.4);
    expect(inharmonicity!.confidence).toBeGreaterThan(0.05);
  });
});
