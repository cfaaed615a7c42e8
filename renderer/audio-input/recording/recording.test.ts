import { collapseTo, type SongModel } from "@quavrelle/model";
import { at, deepFreeze, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { clicksOfTake, TakeRecorder } from "./take.ts";
import { hearableSpeed, quantizeTake, recordTakeCommand } from "./take-bars.ts";

function clicks(text: string, count: number) {
  const take = clicksOfTake(song(text), 0, 0.5);
  return Array.from({ length: count }, () => take.next().value);
}

test("one bar of clicks leads into the take, and each bar counts in its own time", () => {
  expect(clicks("q q q q", 6).map(({ time }) => time)).toEqual([-2, -1.5, -1, -0.5, 0, 0.5]);
  const beats = (text: string) => clicks(text, 1)[0]!.position.beats;
  expect(["6/8 w", "7/8 w", "3/8 w"].map(beats)).toEqual([2, 7, 1]);
  expect(
    clicks("3/4 h. | 2/4 h", 9).map(({ position }) =>
      position.kind === "countIn" ? -position.remaining : `${position.bar}.${position.beat}`,
    ),
  ).toEqual([-3, -2, -1, "1.1", "1.2", "1.3", "2.1", "2.2", "3.1"]);
});

test("a take from a pickup on is written where the clicks have it", () => {
  const text = "+isAnacrusis q | w | w\nbass: rw | w | w";
  const take = clicksOfTake(song(text), 0, 0.5);
  const given = Array.from({ length: 10 }, () => take.next().value).filter(({ time }) => time >= 0);
  const { position } = given[0]!;
  expect(position).toEqual({ kind: "recording", bar: 1, beat: 4, beats: 4 });
  expect(given.map(({ isDownbeat }) => isDownbeat)).toEqual([false, true, false, false, false, true]);
  const onBeats = given.map(({ time }, index) =>
    played(1920 * time, 1920 * time + 960, { string: 1, fret: index }),
  );
  expect(recorded(text, onBeats)?.model.tracks[0]).toEqual(
    song("q@1:0 | q@1:1 q@1:2 q@1:3 q@1:4 | q@1:5 rq rh").tracks[0],
  );
});

const silence = { time: 0, pitch: null, pending: null, rms: 0, note: null };
const note = (onsetAt: number, midi = 64) => ({
  ...silence,
  rms: 0.1,
  note: { midi, cents: 0, confidence: 1, at: onsetAt, onsetAt },
});

test("a take is told from its downbeat, as much earlier as it came in late", () => {
  const heard: [boolean, number][] = [];
  const recorder = new TakeRecorder({
    now: 10,
    clicks: clicksOfTake(song("q q q q"), 0, 0.5),
    click: (...click) => heard.push(click),
    latencySeconds: 0.1,
  });
  const analysisAt = (tenth: number) => {
    if (tenth === 125 || tenth === 140) return note(tenth / 10 - 0.1);
    return tenth > 125 && tenth < 130 ? { ...silence, rms: 0.1 } : silence;
  };
  // Silence counts only after a note, and once. The click at 13.8 is missed: the cable was out.
  for (let tenth = 100; tenth <= 140; tenth += 1)
    if (tenth <= 131 || tenth >= 139) recorder.hear({ ...analysisAt(tenth), time: tenth / 10 }, 0.04);
  expect(heard.map(([isDownbeat, time]) => (isDownbeat ? "|" : "") + time.toFixed(1)).join(" ")).toBe(
    "|10.3 10.8 11.3 11.8 |12.3 12.8 13.3",
  );
  expect(recorder.position).toMatchObject({ bar: 1, beat: 4 });
  const take = recorder.stop(14.4);
  expect(take.onsets.map(({ time }) => time.toFixed(2))).toEqual(["0.00", "1.50"]);
  expect(take.silences.map((time) => time.toFixed(2))).toEqual(["0.56"]);
  expect(take.stoppedAt).toBeCloseTo(2);
});

/** At 60 quarter notes a minute, on sixteenths. */
const quantized = (times: readonly number[], silences: readonly number[] = [], stoppedAt = 4) =>
  quantizeTake(
    { onsets: times.map((time) => ({ time, midi: 64 })), silences, stoppedAt },
    { secondsPerQuarter: 1, gridTicks: 240 },
  ).map(({ startTick, endTick }) => [startTick, endTick]);

test("notes go to the nearest line of the grid, and last until silence or the next one", () => {
  expect(quantized([0.01, 0.05, 1.1])).toEqual([
    [0, 960],
    [960, 3840],
  ]);
  expect(quantized([-0.2, -0.1, 2])).toEqual([
    [0, 1920],
    [1920, 3840],
  ]);
  expect(quantized([0, 2], [0.5, 2.01])).toEqual([
    [0, 480],
    [1920, 2160],
  ]);
});

test.each([
  [168, "sixteenth", 0.5],
  [150, "sixteenth", 0.75],
  [168, "eighth", 1],
  [300, "sixteenth", 0.5],
] as const)("at %i a minute on the grid of an %s notes can be told apart at speed %d", (bpm, grid, speed) =>
  expect(hearableSpeed(bpm, grid)).toBe(speed),
);

const played = (
  startTick: number,
  endTick: number,
  place: { string: number; fret: number } | null = { string: 1, fret: 0 },
) => ({ startTick, endTick, heldTick: endTick - 1, midi: 64, place });
const recorded = (text: string, notes: ReturnType<typeof played>[], from = at(0)) => {
  const model = deepFreeze(song(text));
  return recordTakeCommand(notes, from)({ model, selection: collapseTo(from) });
};

test.each<
  [string, string, ReturnType<typeof played>[], ReturnType<typeof at>, string, ReturnType<typeof at>]
>([
  [
    "across a bar line",
    "q q q q | w",
    [played(3600, 4560)],
    at(0),
    "rh rq re rs s~ | ~e. rs rq rh",
    at(1, 1),
  ],
  [
    "over the song's end, in its last time",
    "3/4 h. | h.",
    [played(0, 2880), played(2880, 5760)],
    at(1),
    "3/4 h. | h. | h.",
    at(2),
  ],
  [
    "what the instrument lacks is a rest",
    "w",
    [played(0, 960), played(960, 1920, null)],
    at(0),
    "q rq rh",
    at(0, 2),
  ],
  [
    "up to the last note that the instrument has",
    "w | q q q q",
    [played(0, 3840), played(3840, 4800, null)],
    at(0),
    "w | q q q q",
    at(1),
  ],
  ["into the second voice", "w", [played(0, 3840)], at(0, 0, 0, 1), "w / w", at(0, 0, 0, 1)],
  [
    "alike on each beat of 6/8",
    "6/8 rh.",
    [played(0, 960), played(960, 1440), played(1440, 1920), played(1920, 2880)],
    at(0),
    "6/8 q e e q",
    at(0, 3),
  ],
])("a take is written %s", (_, before, notes, from, after, cursor) => {
  const result = recorded(before, notes, from)!;
  expect(result.model).toEqual<SongModel>(song(after));
  expect(result.selection.focus).toEqual(cursor);
});

test.each([
  ["rings on when the take is stopped", 0.5, []],
  ["is muted half a second after the bar line", 0.5, [2.5]],
  ["is muted half a second after the bar line of a fast song", 0.3, [1.7]],
])("a last note that %s leaves the next bar as it is", (_, secondsPerQuarter, silences) => {
  const onsets = [0, 3].map((beat) => ({ time: beat * secondsPerQuarter, midi: 64 }));
  const notes = quantizeTake({ onsets, silences, stoppedAt: 6 }, { secondsPerQuarter, gridTicks: 480 });
  const placed = notes.map((note) => ({ ...note, place: { string: 1, fret: 0 } }));
  const { model, selection } = recorded("w | q q q q", placed)!;
  expect(model).toEqual(song("h. q | q q q q"));
  expect(selection.focus).toEqual(at(1));
});

test.each([
  ["nothing played", []],
  ["nothing that the instrument has", [played(0, 960, null), played(960, 1920, null)]],
])("%s is nothing written", (_, notes) => expect(recorded("w", notes)).toBeNull());

test("a take is as loud as the notes before it", () => {
  const model = withFields(song("w@1:5 | w"), { "tracks[0].bars[0].voices[0].beats[0].dynamics": "p" });
  const notes = [played(0, 960), played(960, 1920)];
  const taken = recordTakeCommand(notes, at(1))({ model, selection: collapseTo(at(1)) })!.model;
  const { beats } = taken.tracks[0]!.bars[1]!.voices[0]!;
  expect(beats.map(({ dynamics }) => dynamics)).toEqual(["p", "p", undefined]);
});
