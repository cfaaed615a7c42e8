import { type SongModel, type TempoChange, updateBeat } from "@quavrelle/model";
import { anySong, at, song, withFields } from "@quavrelle/model/testing";
import fc from "fast-check";
import { type MidiData, type MidiEvent, parseMidi } from "midi-file";
import { expect, test } from "vitest";
import { sequenceDocument } from "../build-document.ts";
import { encodeMidiExport } from "./song-to-smf.ts";

const read = (model: SongModel): MidiData => parseMidi(encodeMidiExport(model));

/** The events of a track with their own ticks. */
function timed(events: readonly MidiEvent[]): readonly (MidiEvent & { readonly tick: number })[] {
  let tick = 0;
  return events.map((event) => {
    tick += event.deltaTime;
    return { ...event, tick };
  });
}

interface Note {
  readonly channel: number;
  readonly key: number;
  readonly start: number;
  readonly end: number;
  readonly velocity: number;
}

/** The notes of a track. Fails when two of one key and channel sound at once, or when one never ends. */
function notesOf(events: readonly MidiEvent[]): readonly Note[] {
  const open = new Map<string, Omit<Note, "end">>();
  const notes: Note[] = [];
  for (const event of timed(events)) {
    if (event.type !== "noteOn" && event.type !== "noteOff") continue;
    const { channel, noteNumber: key, velocity, tick } = event;
    const voice = `${channel}:${key}`;
    const started = open.get(voice);
    expect(started !== undefined, `${event.type} of ${voice} at ${tick}`).toBe(event.type === "noteOff");
    if (started) notes.push({ ...started, end: tick });
    if (started) open.delete(voice);
    else open.set(voice, { channel, key, start: tick, velocity });
  }
  expect([...open]).toEqual([]);
  return notes.toSorted((a, b) => a.start - b.start || a.key - b.key);
}

const inBrief = (notes: readonly Note[]): readonly string[] =>
  notes.map(({ channel, key, start, end }) => `${channel}:${key} ${start}-${end}`);

test("the file tells its tempo, its metres, its tracks and their sounds", () => {
  const model = song("+section=A 7/8 h q. | 3/4 h.\ndrums: h q. | h.\nbass: h q. | h.");
  const { header, tracks } = read({ ...model, title: "Größe" });
  expect(header).toMatchObject({ format: 1, numTracks: 4, ticksPerBeat: 960 });
  expect(tracks[0]).toMatchObject([
    { type: "trackName" },
    { type: "setTempo", microsecondsPerBeat: 500_000 },
    { type: "timeSignature", numerator: 7, denominator: 8 },
    { type: "timeSignature", numerator: 3, denominator: 4, deltaTime: 3360 },
    { type: "endOfTrack" },
  ]);
  expect(tracks.slice(1).map((events) => new Set(notesOf(events).map(({ channel }) => channel)))).toEqual([
    new Set([0]),
    new Set([9]),
    new Set([1]),
  ]);
  const bendRange = tracks[1]!.find((event) => event.type === "controller" && event.controllerType === 6);
  expect(bendRange).toMatchObject({ value: 16 });
  expect(tracks[2]!.some(({ type }) => type === "programChange" || type === "controller")).toBe(false);
});

test.each([
  ["a legato slide", "q@3:5+slide=legato q@3:7", ["1:60 0-960", "1:62 960-1920"]],
  [
    "slides that end together, where a bar reaches into the next",
    "w@1:3+slide=legato w@1:5+slide=legato | w@1:7",
    ["1:67 0-3840", "1:71 3840-7680"],
  ],
  ["a unison", "h@2:5,1:0", ["0:64 0-1920"]],
  ["a unison of two voices", "w@1:0 / q@1:0 q@1:0", ["0:64 0-960", "0:64 960-1920"]],
  ["two hits of one drum", "drums: q@0,1 q@0", ["9:35 0-960", "9:36 0-960", "9:35 960-1920"]],
])("%s", (_, text, notes) => expect(inBrief(notesOf(read(song(text)).tracks[1]!))).toEqual(notes));

test("only the notes of a guitar that bend play on the channel whose wheel moves, and no others bring it back", () => {
  const bend = {
    type: "bend",
    points: [0, 60].map((offset) => ({ offset, quarterTones: offset / 15 })),
  } as const;
  const model = updateBeat(song("q q q\nbass: q q q"), at(0, 1), (beat) => ({
    ...beat,
    notes: [{ string: 2, fret: 5, bend }],
  }));
  const events = timed(read(model).tracks[1]!);
  expect(inBrief(notesOf(events))).toEqual(["0:64 0-960", "2:64 960-1920", "0:64 1920-2880"]);
  const wheel = events.flatMap((event) =>
    event.type === "pitchBend" ? [[event.channel, event.tick, event.value] as const] : [],
  );
  expect(wheel.at(-1)).toEqual([2, 1920, 1024]);
});

test("a note that starts bent does so, also with vibrato and after a dive", () => {
  const beats = "tracks[0].bars[0].voices[0].beats";
  const points = (first: number, last: number, unit: string) => [
    { offset: 0, [unit]: first },
    { offset: 60, [unit]: last },
  ];
  const model = withFields(song("q@3:5 q@3:5+vibrato=slight"), {
    [`${beats}[0].whammy`]: { type: "dive", points: points(0, -4, "value") },
    [`${beats}[1].notes[0].bend`]: { type: "prebend", points: points(4, 4, "quarterTones") },
  });
  const events = timed(read(model).tracks[1]!);
  const start = events.findLastIndex(({ type }) => type === "noteOn");
  const wheel = events.slice(0, start).findLast(({ type }) => type === "pitchBend");
  expect(wheel).toMatchObject({ tick: 960, value: 1024 });
});

test("a bend whose note never sounds moves nothing", () => {
  const beats = "tracks[0].bars[0].voices[0].beats";
  const model = withFields(song("q~ ~q"), {
    [`${beats}[0].deadSlapped`]: true,
    [`${beats}[1].notes[0].bend`]: { type: "hold", points: [{ offset: 0, quarterTones: 4 }] },
  });
  expect(read(model).tracks[1]!.filter(({ type }) => type === "pitchBend")).toEqual([]);
});

test("where the first bar is played last, a bend begins no earlier than the first sound", () => {
  const bend = { type: "prebend", points: [0, 60].map((offset) => ({ offset, quarterTones: 4 })) };
  const model = withFields(song("w | w :"), {
    "masterBars[0].alternateEndings": [2],
    "masterBars[1].alternateEndings": [1],
    "tracks[0].bars[1].voices[0].beats[0].grace": {
      type: "beforeBeat",
      notes: [{ string: 1, fret: 0, bend }],
      duration: "eighth",
    },
  });
  expect(Math.min(...sequenceDocument(model).events.map(({ at: time }) => time))).toBe(0);
  expect(notesOf(read(model).tracks[1]!).map(({ start }) => start)).toEqual([0, 120, 3960]);
});

test("tempo changes inside bars and repeats: the file's notes sound when playback sounds them", () => {
  const plain = song("|: q q q q : | e e e e q q");
  const tempoChanges: readonly TempoChange[] = [
    { position: 0, bpm: 90 },
    { position: 0.5, bpm: 140, isLinear: true },
    { position: 0.75, bpm: 61 },
  ];
  const model = { ...plain, masterBars: plain.masterBars.map((bar) => ({ ...bar, tempoChanges })) };
  const [conductor = [], guitar = []] = read(model).tracks;
  const tempos = timed(conductor).filter((event) => event.type === "setTempo");
  const millisAt = (tick: number): number =>
    tempos.reduce((millis, { tick: from, microsecondsPerBeat }, index) => {
      const to = Math.min(tick, tempos[index + 1]?.tick ?? tick);
      return millis + (Math.max(0, to - from) * microsecondsPerBeat) / 960_000;
    }, 0);
  const played = sequenceDocument(model).events.filter(({ kind }) => kind === "noteOn");
  const written = notesOf(guitar).map(({ start }) => millisAt(start));
  expect(written).toHaveLength(played.length);
  expect(Math.max(...played.map((event, index) => Math.abs(event.at * 1000 - written[index]!)))).toBeLessThan(
    1,
  );
});

test("whatever the song, every note of the file ends, and no key sounds twice at once", () => {
  fc.assert(
    fc.property(anySong, (model) => {
      const { tracks } = read(model);
      expect(tracks).toHaveLength(model.tracks.length + 1);
      for (const events of tracks) notesOf(events);
    }),
  );
});

test("more tracks than channels share them, and none plays on that of the drums", () => {
  const { tracks } = read(song(Array.from({ length: 17 }, () => "w").join("\n")));
  const channels = tracks.slice(1).map((events) => notesOf(events)[0]?.channel);
  expect(channels).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13, 14, 15, 0, 1]);
});

test.each([
  ["3/5", 19, 32],
  ["33/12", 11, 4],
  ["300/4", 75, 1],
  ["5/64", 5, 64],
])("%s is written as the nearest metre that files can tell", (metre, numerator, denominator) => {
  const [conductor] = read(song(`${metre} q`)).tracks;
  expect(conductor).toContainEqual(expect.objectContaining({ numerator, denominator }));
});

test("a length that no file can hold ends the export", () => {
  const bar = { soundChanges: [{ position: 1e308, midiProgram: 1 }] };
  const model = withFields(song("w"), { "tracks[0].bars[0].soundChanges": bar.soundChanges });
  expect(() => encodeMidiExport(model)).toThrow("can't hold the length Infinity");
});

test.each([
  ["a pickup is a bar of its own length", "+isAnacrusis h. | w | w", "0 3/4, 2880 4/4", 6720],
  ["silence rounds it up where none tells it", "+isAnacrusis 3(e e) | w", "0 3/16, 720 4/4", 720],
  ["so is what sounds before the first bar", "q+grace | w", "0 1/32, 120 4/4", 3960],
  [
    "a bar in free time is as long as its notes",
    "w | +isFreeTime w h | w",
    "0 4/4, 3840 6/4, 9600 4/4",
    9600,
  ],
  [
    "one after a bar whose length no signature tells",
    "w | +isFreeTime 3(e e) | +isFreeTime 3(e e) | w",
    "0 4/4, 3840 3/16, 4480 3/16, 5120 4/4",
    5120,
  ],
  [
    "a pickup comes again with its repeat",
    "+isAnacrusis q | h. : | w",
    "0 1/4, 960 4/4, 4800 1/4, 5760 4/4",
    9600,
  ],
])("bar lines: %s", (_, text, metres, lastBar) => {
  const grace = { type: "beforeBeat", notes: [{ string: 1, fret: 0 }], duration: "eighth" };
  const model = withFields(song(text.replace("+grace", "")), {
    "tracks[0].bars[0].voices[0].beats[0].grace": text.includes("+grace") ? grace : undefined,
  });
  const [conductor = [], guitar = []] = read(model).tracks;
  const written = timed(conductor).flatMap((event) =>
    event.type === "timeSignature" ? [`${event.tick} ${event.numerator}/${event.denominator}`] : [],
  );
  expect(written.join(", ")).toBe(metres);
  expect(notesOf(guitar).at(-1)?.start).toBe(lastBar);
  const graceTicks = text.includes("+grace") ? 120 : 0;
  expect(timed(conductor).find(({ type }) => type === "setTempo")?.tick).toBe(graceTicks);
});
