/*
 * Feeds small hand-made performances to a `SequenceScheduler` and compares the messages that come
 * back. The scheduler keeps its place and its live voices between calls, so the order of the
 * `advance`, `reset` and `catchUp` calls within a test is part of what is checked. Except in the
 * first test, the engine's clock equals the song's position and the speed is 1, so batch times
 * read as song times.
 */
import { expect, test } from "vitest";
import { SequenceScheduler } from "./scheduler.ts";
import type { SequenceDocument, SequenceEvent } from "./sequence-document.ts";

/**
 * The scheduler walks its events once in ascending order. The sort is stable, so events of the
 * same moment keep the order in which a test lists them.
 */
const documentOf = (events: readonly SequenceEvent[]): SequenceDocument => ({
  tracks: [{ trackIndex: 0, name: "Guitar", program: 25 }],
  events: events.toSorted((a, b) => a.at - b.at),
  duration: 10,
  markers: [],
  beatGrid: [],
});

/**
 * `fields` are spread last and override the noteOn alone; the noteOff finds its note by `voiceId`.
 */
const note = (voiceId: string, at: number, end: number, fields = {}): readonly SequenceEvent[] => [
  {
    kind: "noteOn",
    at,
    voiceId,
    trackIndex: 0,
    source: { address: { trackIndex: 0, barIndex: 0, voiceIndex: 0, beatIndex: 0 } },
    key: 60,
    velocity: 0.7,
    ...fields,
  },
  { kind: "noteOff", at: end, voiceId },
];

/** Each message in brief: what it does, to which voice, and how far. */
const briefly = (scheduler: SequenceScheduler, position: number): readonly string[] =>
  scheduler
    .advance(position, position, 1)
    .flatMap(({ messages }) => messages)
    .map((message) =>
      [message.kind, "voiceId" in message && message.voiceId, "semitones" in message && message.semitones]
        .filter((word) => word !== false)
        .join(" "),
    );

test("what is due comes once, and what lies at the ceiling waits", () => {
  // At speed 2 the lookahead reaches 10 + 0.12 × 2 = 10.24, so both notes are within it and only
  // the ceiling holds "b" back. "a" lies 0.2 song seconds ahead, which is 0.1 on the engine's
  // clock: 50.1.
  const scheduler = new SequenceScheduler(documentOf([...note("a", 10.2, 10.4), ...note("b", 10.23, 11)]));
  const due = scheduler.advance(10, 50, 2, 10.23);
  expect(due.map(({ atTime }) => atTime)).toEqual([expect.closeTo(50.1, 9)]);
  expect(scheduler.advance(10, 50, 2, 10.23)).toEqual([]);
  expect(scheduler.advance(10, 50, 2)).toHaveLength(1);
});

test("a pitch is made of the whammy bar, the bend and the slide, and told only when it changes", () => {
  const whammy = { kind: "bend", trackIndex: 0 } as const;
  const scheduler = new SequenceScheduler(
    documentOf([
      { ...whammy, at: 0, semitones: -2 },
      ...note("carrier", 0, 9, { pitchControl: true }).slice(0, 1),
      ...note("plain", 0, 9).slice(0, 1),
      { ...whammy, at: 1, voiceId: "carrier", semitones: 0.5 },
      { kind: "reexcite", at: 1, voiceId: "carrier", intensity: 0.5, key: 62 },
      { ...whammy, at: 1, semitones: -2 },
      { ...whammy, at: 2, semitones: 0 },
    ]),
  );
  expect(briefly(scheduler, 0)).toEqual(["noteOn 0:carrier", "pitchBend 0:carrier -2", "noteOn 0:plain"]);
  // The bend gives -2 + 0.5 = -1.5, and the slide from key 60 to 62 adds 2, giving 0.5. The whammy
  // bar's repeated -2 changes nothing and sends nothing.
  expect(briefly(scheduler, 1)).toEqual([
    "pitchBend 0:carrier -1.5",
    "reexcite 0:carrier",
    "pitchBend 0:carrier 0.5",
  ]);
  expect(briefly(scheduler, 2)).toEqual(["pitchBend 0:carrier 2.5"]);
});

test("after a reset, what has begun before it is told as held: at the key and the bend that it has by then", () => {
  const scheduler = new SequenceScheduler(
    documentOf([
      ...note("over", 0, 2),
      ...note("long", 0, 5),
      { kind: "reexcite", at: 1, voiceId: "long", intensity: 0.5, key: 62 },
      { kind: "bend", at: 1.5, trackIndex: 0, voiceId: "long", semitones: 1 },
      { kind: "bend", at: 3, trackIndex: 0, voiceId: "long", semitones: 0 },
    ]),
  );
  scheduler.advance(0, 0, 1);
  expect(scheduler.liveCount).toBe(2);
  scheduler.reset(2);
  // The held note is due at 2, beyond the horizon of 1.12.
  expect(scheduler.advance(1, 1, 1)).toEqual([]);
  const [begun] = scheduler.advance(1.9, 1.9, 1);
  expect(begun).toMatchObject({
    atTime: 2,
    messages: [
      { kind: "noteHeld", midiKey: 62 },
      { kind: "pitchBend", semitones: 1 },
    ],
  });
  expect(briefly(scheduler, 5)).toEqual(["pitchBend 0:long 0", "noteOff 0:long"]);
  scheduler.reset(2);
  // By 6 the noteOff of "long" has been passed over too, so it is not struck late, and nothing is
  // left for `advance`.
  expect([scheduler.catchUp(6), scheduler.advance(6, 6, 1)]).toEqual([[], []]);
});

test("a note that ends says whether its key is struck again at once", () => {
  const scheduler = new SequenceScheduler(
    documentOf([...note("a", 0, 1), ...note("b", 0, 1, { key: 64 }), ...note("c", 1, 2)]),
  );
  const ends = scheduler
    .advance(1, 1, 1)
    .flatMap(({ messages }) => messages.filter(({ kind }) => kind === "noteOff"));
  // "c" strikes key 60 at 1, just as "a" leaves it; nothing strikes 64, so the flag is absent for
  // "b".
  expect(ends).toEqual([
    { kind: "noteOff", voiceId: "0:a", isStruckAgain: true },
    { kind: "noteOff", voiceId: "0:b" },
  ]);
});

test("the engine hears how a note is played, but not of its vibrato", () => {
  const articulation = { palmMute: true, harmonic: "pinch", vibrato: "wide" } as const;
  const scheduler = new SequenceScheduler(documentOf(note("a", 0, 2, { articulation })));
  const [message] = scheduler.advance(0, 0, 1)[0]!.messages;
  expect(message).toMatchObject({ articulation: { palmMute: true, harmonic: "pinch" } });
  // `toMatchObject` tolerates extra properties, so the absence needs its own check.
  expect(message).not.toHaveProperty("articulation.vibrato");
});
