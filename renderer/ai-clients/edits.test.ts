import { collapseTo, MAX_TEXT_LENGTH } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { followNoteLength, scoreStore } from "../editing/index.ts";
import { open, startAfresh } from "../editing/testing/open-song.ts";
import { playbackStore, uiSettingsStore, windowStore } from "../state/index.ts";
import { connectClient } from "./testing/client.ts";

startAfresh();
const client = connectClient();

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
    text: "applied(Append Bar). The cursor is now at track 0, bar 1, voice 0, beat 0. no validation errors. The user can undo it with Cmd+Z",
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

const barOfCursor = () => scoreStore.getState().selection.focus.barIndex;

test("a client's edit takes the cursor along, but not from a user who is typing a text", async () => {
  open("w | w");
  const { call } = client();
  await call("setFret", { ...beat(0, 1), string: 1, fret: 5 });
  expect(barOfCursor()).toBe(1);
  windowStore.setState({ isTyping: true });
  await call("setFret", { ...beat(0, 0), string: 1, fret: 5 });
  expect(barOfCursor()).toBe(1);
});

test("the cursor stays at the beat of a user who has just pressed a key, unless that goes", async () => {
  vi.stubGlobal("navigator", { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  open("w | h h | w", { barIndex: 1 });
  const { call } = client();
  expect((await call("insertBar", beat(0, 0))).data?.focus).toMatchObject({ barIndex: 1 });
  expect(barOfCursor()).toBe(2);
  await call("deleteBar", beat(0, 2));
  expect(barOfCursor()).toBe(2);
});

test("a client's undo leaves the cursor and the length of the next note to such a user", async () => {
  vi.stubGlobal("navigator", { userActivation: { isActive: true } });
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(followNoteLength());
  open("h h | rw");
  const { call } = client();
  await call("setFret", { ...beat(1), string: 1, fret: 5 });
  scoreStore.setSelection(collapseTo(at(1)));
  uiSettingsStore.setInputDuration("eighth");
  await call("undo");
  expect(barOfCursor()).toBe(1);
  expect(uiSettingsStore.getState().inputDuration).toBe("eighth");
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
  ["no-bar", "setTimeSignature", { ...beat(0, 7), numerator: 3, denominator: 4 }, "track 0 has no bar 7"],
  ["no-bar", "insertBar", beat(0, 7), "track 0 has no bar 7 (it has 2 bar(s), 0-1)"],
  ["no-voice", "insertBeat", { ...beat(0), voiceIndex: 1 }, "bar 0 has no voice 1 (it has 1 voice(s))"],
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
    "track 1 is a percussion track; use addPercussionNote for it",
  ],
  [
    "wrong-track-kind",
    "addPitchedNote",
    { ...beat(0), octave: 5, tone: 0 },
    "track 0 is a strings track; use setFret",
  ],
  ["no-string", "setFret", { ...beat(0), string: 7, fret: 0 }, "track 0 has 6 strings; string must be 1-6"],
  [
    "no-note",
    "setNoteEffects",
    { ...beat(0), string: 2, tie: true },
    "beat 0 of bar 0 has no note on string 2",
  ],
  [
    "bar-full",
    "insertBeat",
    beat(0),
    "bar 0 is already full (4 of 4 beats); write into bar 1 (beatIndex 0) instead",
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
    "the beat stays whole: duration is for rests only",
  ],
  ["wrong-track-kind", "setTuning", { trackIndex: 1, tuning: [40, 45, 50] }, "has no strings to tune"],
  [
    "unchanged",
    "addPercussionNote",
    { ...beat(0, 0, 1), articulation: 99 },
    "track 1 has no articulation 99",
  ],
  [null, "undo", {}, "the value is already set at that position"],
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
  ["setFret", { fret: 7, duration: "half" }, "the beat stays whole: duration is for rests only"],
])("an edit that %s makes only in part says what is missing", async (tool, args, text) => {
  open("w");
  const answer = await client().call(tool, { ...beat(0), string: 1, ...args });
  expect(answer).toMatchObject({ data: { applied: true } });
  expect(answer.text).toMatch(new RegExp(`Cmd\\+Z. But ${text}$`));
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
      text: "cannot edit during playback; stop playback and try again",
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
