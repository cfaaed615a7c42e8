/*
 * Plays single notes through commitCapturedNote with the real score, dial and capture stores, then
 * checks the score, the cursor, the rejection or the phase of the dial. Songs are opened from a
 * short text notation, and the second argument of play is the time handed to the dial.
 */
import { getBeat } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { beforeEach, expect, test } from "vitest";
import { scoreStore } from "../../editing/index.ts";
import { open, startAfresh } from "../../editing/testing/open-song.ts";
import { playbackStore } from "../../state/index.ts";
import { audioInputStore } from "../audio-input-store.ts";
import { audioDialStore } from "../dial/dial.ts";
import { captureStore } from "../input-stores.ts";
import { commitCapturedNote } from "./note-input.ts";

startAfresh();
// The stores are shared by the tests of this module, so each test starts from their initial state;
// true replaces the state instead of merging into it.
beforeEach(() => {
  for (const store of [audioInputStore, audioDialStore, captureStore])
    (store as typeof captureStore).setState(store.getInitialState() as never, true);
});

const play = (midi: number, now = 0) =>
  commitCapturedNote({ midi, cents: 0, confidence: 1, at: 1, onsetAt: 0.9 }, now);
/**
 * Looks in the first bar whatever bar the cursor is in, but keeps the cursor's track and voice.
 */
const notesOf = (beatIndex: number) => {
  const { model, selection } = scoreStore.getState();
  return getBeat(model, { ...selection.focus, barIndex: 0, beatIndex })?.notes;
};

test("played notes are written one after the other, each one step of undo", () => {
  open("rq rq rh");
  play(64);
  play(59);
  expect([notesOf(0), notesOf(1)]).toEqual([[{ string: 1, fret: 0 }], [{ string: 2, fret: 0 }]]);
  expect(scoreStore.getState().selection.focus).toMatchObject({ beatIndex: 2, string: 2 });
  expect(captureStore.getState().lastNote).toMatchObject({ midi: 59, string: 2, fret: 0 });
  // One undo takes back both the second note and the step after it, so the cursor is on beat 1
  // again.
  scoreStore.undo();
  expect(notesOf(1)).toEqual([]);
  expect(scoreStore.getState().selection.focus.beatIndex).toBe(1);
});

test("a played note begins the voice in which the cursor stands", () => {
  open("q h.", { voiceIndex: 1 });
  play(64);
  expect(scoreStore.getState().model).toEqual(song("q h. / q rq rh"));
});

// 59 is the open string 2, which the first beat already holds. Nothing is written, so the undo
// stack stays empty, yet the cursor still moves on.
test("a note that stands there already takes the cursor on", () => {
  open("q@2:0 q");
  play(59);
  expect(scoreStore.getState().selection.focus).toMatchObject({ beatIndex: 1, string: 2 });
  expect(scoreStore.getState().undoStack).toEqual([]);
});

test.each([
  ["playing", () => open("rq"), () => playbackStore.setIsPlaying(true), 64],
  ["nonString", () => open("piano: rq"), () => {}, 64],
  ["outOfRange", () => open("rq"), () => {}, 30],
])("a note that can't be written says why: %s", (reason, begin, prepare, midi) => {
  begin();
  prepare();
  const { model } = scoreStore.getState();
  play(midi);
  expect(captureStore.getState().rejection).toBe(reason);
  // toBe compares identity: a refused note must leave the very same model, not an equal copy.
  expect(scoreStore.getState().model).toBe(model);
});

test("the trigger opens the dial, and open strings choose from it instead of being written", () => {
  open("q q q");
  audioInputStore.setCommandsEnabled(true);
  const trigger = 85;
  const phase = () => audioDialStore.getState().dial?.phase.kind;
  play(trigger);
  expect(phase()).toBe("open");
  // 61 is no open string, so the open dial marks it as unknown instead of letting it through to
  // the score.
  play(61, 100);
  expect(phase()).toBe("unknown");
  // String 3 leads to the note values, on which string 4 is a quarter.
  play(55, 200);
  expect(audioDialStore.getState().dial?.layer).toBe("duration");
  play(45, 300);
  expect(phase()).toBe("fired");
  // The beat keeps its fret 0 on string 1 and only its length changes, which shows that 55 and 45
  // were taken as choices.
  expect(notesOf(0)).toEqual([{ string: 1, fret: 0 }]);
  expect(scoreStore.getState().model.tracks[0]?.bars[0]?.voices[0]?.beats[0]?.duration).toBe("half");
  // After a command has fired, the first trigger opens the dial afresh and the second closes it.
  play(trigger, 400);
  play(trigger, 500);
  expect(phase()).toBeUndefined();
});
