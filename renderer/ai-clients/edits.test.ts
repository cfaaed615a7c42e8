import { collapseTo, MAX_TEXT_LENGTH } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { captureStore } from "../audio-input/index.ts";
import { enterFret, insertBar, scoreStore, toggleDot } from "../editing/index.ts";
import { retitle } from "../editing/testing/edited.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore, uiSettingsStore, windowStore } from "../state/index.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();
beforeEach(() => void vi.stubGlobal("navigator", { platform: "MacIntel" }));

const beat = (beatIndex: number, barIndex = 0, trackIndex = 0) => ({ trackIndex, barIndex, beatIndex });
const tracksNow = () => scoreStore.getState().model.tracks;
const twoPoints = [
  { offset: 0, quarterTones: 0 },
  { offset: 60, quarterTones: 4 },
];

test("a phrase is written beat by beat, over the end of the song", async () => {
  open("rw");
  const { call } = client();
  const write = (at: object, fret: number, duration: string) =>
    call("setFret", { ...at, string: 2, fret, duration });
  await write(beat(0), 3, "half");
  await call("insertBeat", beat(0));
  await write(beat(1), 5, "half");
  const appended = await call("insertBeat", beat(1));
  expect(appended).toMatchObject({
    text: "applied(Append Bar). The cursor is now at trackIndex 0, barIndex 1, voiceIndex 0, beatIndex 0. no validation errors. The user can undo it with ⌘Z",
    data: { applied: true, undoLabel: "Append Bar", focus: { barIndex: 1, beatIndex: 0 } },
  });
  await write(beat(0, 1), 12, "whole");
  await call("setBend", { ...beat(0, 1), string: 2, type: "bend", points: twoPoints });
  await call("setNoteEffects", { ...beat(0), string: 2, palmMute: true, vibrato: "wide" });
  await call("setNoteEffects", { ...beat(0), string: 2, palmMute: false });
  expect(tracksNow()).toEqual(
    song("h@2:3+vibrato=wide h@2:5 | w@2:12").tracks.map((track) => {
      const [first, last] = track.bars;
      const [whole] = last!.voices[0]!.beats;
      const notes = [{ ...whole!.notes[0], bend: { type: "bend", points: twoPoints } }];
      return { ...track, bars: [first, { voices: [{ beats: [{ ...whole, notes }] }] }] };
    }),
  );
});

test.each([
  ["half", "q@1:5 h@1:7 rq", "no validation errors"],
  ["whole", "q@1:5 h.@1:7", "But the beat is dotted half, not whole"],
  ["eighth", "q@1:5 e@1:7 rh", "now has 3.5 of 4 beats"],
])("a note goes on where the program has filled the bar with rests: %s", async (duration, after, text) => {
  open("q@1:5 rq rh");
  const answer = await client().call("setFret", { ...beat(1), string: 1, fret: 7, duration });
  expect(tracksNow()).toEqual(song(after).tracks);
  expect(answer.text).toContain(text);
});

test.each(["+isFreeTime q | w", "+isAnacrusis q | w"])(
  "in a bar that need not be filled a note is as long as the client says: %s",
  async (bars) => {
    open(bars);
    const { call } = client();
    await call("insertBeat", beat(0));
    await call("setFret", { ...beat(1), string: 1, fret: 7, duration: "half" });
    expect(tracksNow()).toEqual(song(bars.replace("q", "q h@1:7")).tracks);
  },
);

test("a longer note in an upbeat takes the rests behind it: the upbeat gets no longer", async () => {
  open("+isAnacrusis q rq rq | w");
  await client().call("setFret", { ...beat(1), string: 1, fret: 7, duration: "half" });
  expect(tracksNow()).toEqual(song("+isAnacrusis q h@1:7 | w").tracks);
});

test("who begins at the start screen has the guitar of any new song", async () => {
  await client().call("addTrack", { preset: "standard" });
  const [first, added] = tracksNow();
  expect(first).toEqual({ ...added, name: "Guitar" });
});

test("the next beat of a full bar is its rest, also at the end of the song", async () => {
  open("q@1:5 rq rh");
  expect(await client().call("insertBeat", beat(0))).toMatchObject({
    text: expect.stringContaining("write into its rest at beatIndex 1 instead"),
    data: { cause: "bar-full" },
  });
});

test("a technique goes to the string that is named, also where only slashes are shown", async () => {
  const hidden = { "tracks[0].showStandardNotation": false, "tracks[0].showTablature": false };
  open(withFields(song("w@1:3,2:5"), hidden));
  await client().call("setNoteEffects", { ...beat(0), string: 2, palmMute: true });
  const [first, second] = tracksNow()[0]!.bars[0]!.voices[0]!.beats[0]!.notes;
  expect([first?.isPalmMute, second?.isPalmMute]).toEqual([undefined, true]);
  expect(tracksNow()[0]!.showTablature).toBe(false);
});

const barOfCursor = () => scoreStore.getState().selection.focus.barIndex;

test.each([
  ["typing a text", () => windowStore.setState({ isTyping: true })],
  ["playing notes in", () => captureStore.setListening(true)],
])("a client's edit takes the cursor along, but not from a user who is %s", async (_, begin) => {
  onTestFinished(() => captureStore.setOn(false));
  open("w | w");
  const { call } = client();
  await call("setFret", { ...beat(0, 1), string: 1, fret: 5 });
  expect(barOfCursor()).toBe(1);
  begin();
  await call("setFret", { ...beat(0, 0), string: 1, fret: 5 });
  expect(barOfCursor()).toBe(1);
});

test("the cursor stays at the beat where the user has put it, unless that goes", async () => {
  open("w | h h | w", { barIndex: 1 });
  const { call } = client();
  expect(await call("insertBar", beat(0, 0))).toMatchObject({
    text: expect.stringContaining("The edit is at trackIndex 0, barIndex 1"),
    data: { focus: { barIndex: 1 } },
  });
  expect(barOfCursor()).toBe(2);
  await call("deleteBar", beat(0, 2));
  expect(barOfCursor()).toBe(2);
});

test("a user who wrote where a client left the cursor goes on there", async () => {
  open("w | rw | rw");
  const { call } = client();
  await call("setFret", { ...beat(0, 1), string: 1, fret: 5 });
  scoreStore.apply(enterFret(1));
  await call("setFret", { ...beat(0, 2), string: 1, fret: 5 });
  expect(barOfCursor()).toBe(1);
});

test("a client's undo leaves the cursor and the length of the next note to the user", async () => {
  open("h h | rw");
  const { call } = client();
  await call("setFret", { ...beat(1), string: 1, fret: 5 });
  scoreStore.setSelection(collapseTo(at(1)));
  scoreStore.setState({ inputLength: { duration: "eighth", dots: 0 } });
  await call("undo");
  expect(barOfCursor()).toBe(1);
  expect(scoreStore.getState().inputLength.duration).toBe("eighth");
});

test("texts may be as long as those of any song", async () => {
  open("w");
  const setArtist = (length: number) => client().call("setSongInfo", { artist: "a".repeat(length) });
  expect((await setArtist(MAX_TEXT_LENGTH)).text).toContain("no validation errors");
  await expect(setArtist(MAX_TEXT_LENGTH + 1)).rejects.toThrow(
    "artist must have no more than 10000 characters",
  );
});

test("an edit leaves a short bar as it is, and the user takes back exactly that edit", async () => {
  uiSettingsStore.setState({ isAutoReflowEnabled: true, isRestFillEnabled: true });
  open("rq rh. | w");
  const { model } = scoreStore.getState();
  const { data } = await client().call("setFret", { ...beat(0), string: 1, fret: 5, duration: "eighth" });
  expect(data?.validation).toMatchObject([{ severity: "warning", code: "bar-not-full" }]);
  expect(windowStore.getState().isStartScreen).toBe(false);
  scoreStore.undo();
  expect(scoreStore.getState().model).toBe(model);
});

test.each([
  [
    "no-track",
    "setFret",
    { ...beat(0, 0, 5), string: 1, fret: 0 },
    "no track at index 5 (the song has 3 track(s)",
  ],
  ["no-track", "setTuning", { trackIndex: 5, tuning: [40, 45, 50] }, "no track at index 5"],
  [
    "no-bar",
    "setTimeSignature",
    { ...beat(0, 7), numerator: 3, denominator: 4 },
    "trackIndex 0 has no barIndex 7",
  ],
  ["no-bar", "insertBar", beat(0, 7), "trackIndex 0 has no barIndex 7 (it has 2 bar(s), 0-1)"],
  [
    "no-voice",
    "insertBeat",
    { ...beat(0), voiceIndex: 1 },
    "barIndex 0 has no voiceIndex 1 (it has 1 voice(s))",
  ],
  [
    "no-beat",
    "setFret",
    { ...beat(4), string: 1, fret: 0 },
    "it has 1 beat(s), 0-0. Call insertBeat with beatIndex 0",
  ],
  [
    "wrong-track-kind",
    "setFret",
    { ...beat(0, 0, 1), string: 1, fret: 0 },
    "trackIndex 1 is a percussion track; use addPercussionNote for it",
  ],
  [
    "wrong-track-kind",
    "addPitchedNote",
    { ...beat(0), octave: 5, tone: 0 },
    "trackIndex 0 is a strings track; use setFret",
  ],
  [
    "no-string",
    "setFret",
    { ...beat(0), string: 7, fret: 0 },
    "trackIndex 0 has 6 strings; string must be 1-6",
  ],
  [
    "no-note",
    "setNoteEffects",
    { ...beat(0), string: 2, tie: true },
    "beatIndex 0 of barIndex 0 has no note on string 2",
  ],
  [
    "bar-full",
    "insertBeat",
    beat(0),
    "barIndex 0 is already full (4 of 4 beats); write into barIndex 1, beatIndex 0, instead",
  ],
  [
    "unchanged",
    "setNoteEffects",
    { ...beat(0), string: 1, tie: false },
    "the value is already set at that position",
  ],
  ["unchanged", "setNoteEffects", { ...beat(0), string: 1, tie: true }, "tie cannot be set at that position"],
  [
    "unchanged",
    "setFret",
    { ...beat(0), string: 1, fret: 0, duration: "half" },
    "the beat is whole, not half: a note that is there keeps its length",
  ],
  ["wrong-track-kind", "setTuning", { trackIndex: 1, tuning: [40, 45, 50] }, "has no strings to tune"],
  [
    "unchanged",
    "addPercussionNote",
    { ...beat(0, 0, 1), articulation: 99 },
    "trackIndex 1 has no articulation 99",
  ],
  [null, "undo", {}, "there is nothing to undo"],
])("an edit that changes nothing says why: %s, %s", async (cause, tool, args, text) => {
  open("w | w\ndrums: w | w\npiano: w | w");
  const before = scoreStore.getState();
  const answer = await client().call(tool, args);
  expect(answer).toMatchObject({ isError: true, data: { applied: false, reason: "no-op", cause } });
  expect(answer.text).toContain(`nothing changed: `);
  expect(answer.text).toContain(text);
  expect(scoreStore.getState()).toBe(before);
});

test.each([
  ["setNoteEffects", { tie: true, dead: true }, "tie cannot be set at that position"],
  [
    "setFret",
    { fret: 7, duration: "half" },
    "the beat is whole, not half: a note that is there keeps its length",
  ],
])("an edit that %s makes only in part says what is missing", async (tool, args, text) => {
  open("w");
  const answer = await client().call(tool, { ...beat(0), string: 1, ...args });
  expect(answer).toMatchObject({ data: { applied: true } });
  expect(answer.text).toContain(`⌘Z. But ${text}`);
});

test("a note on a rest leaves the notes behind it where they are, and says when there was less room", async () => {
  open("q rq h | w");
  const { call } = client();
  const write = async (duration: string) =>
    (await call("setFret", { ...beat(1), string: 1, fret: 0, duration })).text;
  expect(await write("half")).toContain("the beat is quarter, not half");
  await call("undo");
  expect(await write("eighth")).toMatch(/no validation errors. The user can/);
  expect(tracksNow()).toEqual(song("q e re h | w").tracks);
});

test("a note on a dotted rest is as long as the client says", async () => {
  open("rh. rq | w");
  await client().call("setFret", { ...beat(0), string: 1, fret: 0, duration: "quarter" });
  expect(tracksNow()).toEqual(song("q rq | w").tracks);
});

test("a full bar with a rest has room there", async () => {
  open("q rq h | w");
  expect((await client().call("insertBeat", beat(0))).text).toContain(
    "write into its rest at beatIndex 1 instead",
  );
});

test("a client hears where its beat is in an upbeat that needs its rests no more", async () => {
  open("+isAnacrusis q | w\nbass: re e | w");
  const appended = await client().call("insertBeat", { ...beat(1, 0, 1), duration: "eighth" });
  expect(appended).toMatchObject({ data: { focus: { trackIndex: 1, beatIndex: 1 } } });
  expect(tracksNow()).toEqual(song("+isAnacrusis q | w\nbass: e re | w").tracks);
});

test("what is set on a track or the song is said to be there, not where the user's cursor is", async () => {
  open(withFields(song("w | w\nh@6:3 h@1:5,5:2 | w@1:7"), { tempoLabel: "Andante" }), { barIndex: 1 });
  const { call } = client();
  expect(await call("setTuning", { trackIndex: 1, tuning: [28, 33, 38, 43] })).toMatchObject({
    text: "applied(Tuning). trackIndex 1, Guitar, is tuned to E1 A1 D2 G2. 2 note(s) on strings that are gone were deleted. no validation errors. The user can undo it with ⌘Z",
    data: { focus: null },
  });
  const setTempo = async (tempoBpm: number) => (await call("setSongInfo", { tempoBpm })).text;
  expect(await setTempo(80)).toBe("applied(Song Info). no validation errors. The user can undo it with ⌘Z");
  expect(await setTempo(180)).toContain("“Andante” no longer stands at the start: it doesn't fit 180 bpm");
});

test("each call is a step of its own, however quickly they follow", async () => {
  open("rw");
  const { call } = client();
  for (const fret of [3, 5]) await call("setFret", { ...beat(0), string: 1, fret });
  await call("undo");
  expect(tracksNow()).toEqual(song("w@1:3").tracks);
});

test("a client takes back its own edits, and leaves the user's alone", async () => {
  open("w | w");
  const { call } = client();
  const { model } = scoreStore.getState();
  await call("addTrack", { preset: "bass" });
  const withBass = scoreStore.getState().model;
  scoreStore.apply(retitle("mine"));
  expect(await call("undo")).toMatchObject({
    text: expect.stringContaining("is the user's own. They can undo it with ⌘Z"),
    data: { applied: false, cause: "users-edit" },
  });
  scoreStore.undo();
  expect((await call("redo")).data).toMatchObject({ cause: "users-edit" });
  expect(scoreStore.getState().model).toBe(withBass);
  expect((await call("undo")).text).toBe(
    "applied(Undo). “Add Track” is undone. no validation errors. Call redo to bring it back",
  );
  expect(scoreStore.getState().model).toBe(model);
  expect((await call("redo")).text).toContain("“Add Track” is made again");
  expect(scoreStore.getState().model).toBe(withBass);
});

test("an edit of a client takes back the last one of clients, but none of the user's", async () => {
  open("w@1:5 | +simileMark=simple rw");
  const { call } = client();
  const { model } = scoreStore.getState();
  await call("insertBar", beat(0));
  await call("deleteBar", beat(0, 1));
  expect(scoreStore.getState().model).toBe(model);

  scoreStore.setSelection(collapseTo(at(0)));
  for (const command of [toggleDot(), toggleDot()]) scoreStore.apply(command);
  expect((await call("undo")).data).toMatchObject({ cause: "users-edit" });

  scoreStore.apply(insertBar());
  await call("deleteBar", beat(0, 1));
  expect(tracksNow()).toEqual(song("w@1:5 | w@1:5").tracks);
});

test.each([
  ["insertBeat", { ...beat(2), duration: "half" }, "trackIndex 0, barIndex 0 now has 5 of 4 beats"],
  ["setTimeSignature", { ...beat(0, 1), numerator: 3, denominator: 4 }, "barIndex 1 now has 4 of 3 beats"],
  ["setSongInfo", { title: "Song" }, null],
  ["setFret", { ...beat(0), string: 1, fret: 9 }, null],
])("%s says which bars it leaves too long or too short", async (tool, args, text) => {
  open("q q q | w | h");
  const answer = (await client().call(tool, args)).text;
  if (text) expect(answer).toContain(text);
  else expect(answer).not.toContain("now has");
});

test("a drum is named, since its index is no General MIDI key", async () => {
  open("drums: rw | rw");
  const { call } = client();
  expect((await call("addPercussionNote", { ...beat(0, 1), articulation: 38 })).text).toContain(
    "The new note is Short Guiro (General MIDI 73). The cursor is now at trackIndex 0, barIndex 1",
  );
  const { data } = await call("getTracksSummary");
  expect(data?.tracks).toMatchObject([
    { percussionArticulations: expect.arrayContaining(["3: Snare (General MIDI 38)"]) },
  ]);
});

test("a key is set and read as that staff writes it", async () => {
  const { tracks, masterBars } = song("w | w\nw | w");
  const [first, second] = tracks;
  const inC = { accidentals: 0, mode: "major" };
  const inD = { accidentals: 2, mode: "major" } as const;
  const bars = second!.bars.map((bar, index) => (index === 0 ? { ...bar, keySignature: inD } : bar));
  open({ ...song("w | w"), masterBars, tracks: [first!, { ...second!, bars, displayTransposition: -2 }] });
  const { call } = client();
  await call("setKeySignature", { trackIndex: 1, barIndex: 1, accidentals: 3 });
  const keys = async (trackIndex: number) => {
    const { data } = await call("getBarRange", { trackIndex, fromBar: 0, toBar: 1 });
    return (data as { bars: { keySignature: object }[] }).bars.map(({ keySignature }) => keySignature);
  };
  expect([await keys(0), await keys(1)]).toEqual([
    [inC, { accidentals: 1, mode: "major" }],
    [inD, { accidentals: 3, mode: "major" }],
  ]);
});

test("a voice without beats can be written from its start", async () => {
  open("w | w\npiano: w | w");
  const { model } = scoreStore.getState();
  const silent = { voices: [{ beats: [] }] };
  open({ ...model, tracks: model.tracks.map((track) => ({ ...track, bars: [silent, track.bars[1]!] })) });
  const { call } = client();
  const refused = await call("addPitchedNote", { ...beat(0, 0, 1), octave: 5, tone: 0 });
  expect(refused.text).toContain("Call insertBeat with beatIndex 0 to add the first one");
  await call("insertBeat", beat(0, 0, 1));
  await call("addPitchedNote", { ...beat(0, 0, 1), octave: 5, tone: 0 });
  await call("setFret", { ...beat(0), string: 1, fret: 3 });
  expect(tracksNow().map(({ bars }) => bars[0]!.voices[0]!.beats[0]!.notes)).toEqual([
    [{ string: 1, fret: 3 }],
    [{ octave: 5, tone: 0 }],
  ]);
});

test("while the song plays it can be read, not edited", async () => {
  open("w");
  playbackStore.setIsPlaying(true);
  const { call } = client();
  for (const tool of ["insertBar", "undo"])
    expect(await call(tool, beat(0))).toMatchObject({
      text: expect.stringContaining("Ask the user to stop it"),
      data: { reason: "playback-locked" },
    });
  expect((await call("getSongMetadata")).isError).toBeUndefined();
});

const position =
  "trackIndex / barIndex / voiceIndex / beatIndex must be integers >= 0, string must be an integer >= 1";
test.each([
  ["setSongInfo", { title: 5 }, "title must be a string"],
  ["setSongInfo", { tempoBpm: 500 }, "tempoBpm must be an integer between 10 and 400"],
  ["setSongInfo", {}, "specify at least one field to change"],
  ["addTrack", { preset: "tuba" }, "preset must be one of: standard / dropD / "],
  ["setFret", { ...beat(0), string: 0, fret: 0 }, position],
  ["setFret", { ...beat(0), string: "1", fret: 0 }, position],
  ["setFret", { ...beat(0), string: 1, fret: 0, duration: "long" }, "duration must be one of: whole / half"],
  ["setKeySignature", { ...beat(0), accidentals: 1, mode: "dorian" }, "mode must be major or minor"],
  ["setTuning", { trackIndex: 0, tuning: [] }, "tuning must be an array of MIDI numbers"],
  ["setNoteEffects", { ...beat(0), string: 1, tie: null }, "tie must be true or false"],
  [
    "setNoteEffects",
    { ...beat(0), string: 1, accent: "soft" },
    "accent must be null (to clear) or one of: normal / heavy / tenuto",
  ],
  ["setNoteEffects", { ...beat(0), string: 1 }, "specify at least one technique to change (tie / "],
  ["setBend", { ...beat(0), string: 1 }, "type must be null (to clear) or one of: bend / "],
  [
    "setBend",
    { ...beat(0), string: 1, type: "bend", points: [...twoPoints, ...twoPoints] },
    "ascending offset order",
  ],
  ["getBarRange", { trackIndex: 0, fromBar: 3, toBar: 2 }, "fromBar must be <= toBar"],
  ["getBarRange", { trackIndex: 0, fromBar: 0, toBar: 32 }, "at most 32 bars per call"],
])("%s refuses %j", async (tool, args, text) => {
  open("w");
  await expect(client().call(tool, args)).rejects.toThrow(`invalid-args: `);
  await expect(client().call(tool, args)).rejects.toThrow(text);
});

test("a tool that nobody knows is refused", async () => {
  await expect(client().call("constructor")).rejects.toThrow("unknown-tool: unknown tool: constructor");
});

test("a call that was given up before the window came to it is not carried out", async () => {
  open("w");
  const { call, cancel } = client();
  const { model } = scoreStore.getState();
  const inserted = call("insertBar", beat(0));
  cancel();
  await expect(inserted).rejects.toThrow("internal: withdrawn: the client cancelled the call");
  expect(scoreStore.getState().model).toBe(model);
});
