import {
  collapseTo,
  createPresetSong,
  type EditCommand,
  isStringNote,
  type ScoreViewMode,
  type SongModel,
  updateBeat,
  withTracks,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { beforeEach, expect, test } from "vitest";
import { createPlaybackStore } from "../state/index.ts";
import { deleteBeat, insertBeat, setDuration } from "./beats.ts";
import { extractBeats } from "./clipboard-payload.ts";
import { pasteBeats } from "./paste.ts";
import { createScoreStore, scoreViewTracks } from "./score-store.ts";
import { setStaffDisplay } from "./tracks.ts";

const playback = createPlaybackStore();
const store = createScoreStore(playback);

/** Enters a fret as typing does: edits of one beat share a coalesce key. */
const enterFret =
  (fret: number, coalesceKey?: string): EditCommand =>
  ({ model, selection }) => ({
    model: updateBeat(model, selection.focus, () => ({
      duration: "whole",
      notes: [{ string: 1, fret }],
    })),
    selection,
    label: `command.setFret`,
    ...(coalesceKey && { coalesceKey }),
  });

const fretOf = (model: SongModel) => {
  const note = model.tracks[0]?.bars[0]?.voices[0]?.beats[0]?.notes[0];
  return note && isStringNote(note) ? note.fret : null;
};

beforeEach(() => {
  playback.setIsPlaying(false);
  store.replaceDocument(createPresetSong("standard", { title: "", trackName: "G" }));
});

test("edits of one place merge while they follow within half a second", () => {
  const stepCount = () => store.getState().undoStack.length;
  store.apply(enterFret(1, "a"), 1000);
  store.apply(enterFret(2, "a"), 1500);
  expect(stepCount()).toBe(1);
  store.apply(enterFret(3, "a"), 2001);
  expect(stepCount()).toBe(2);
  store.undo();
  expect(fretOf(store.getState().model)).toBe(2);
  store.redo();
  store.apply(enterFret(4, "a"), 2002);
  expect(stepCount()).toBe(3);
  store.undo();
  store.undo();
  store.undo();
  expect(fretOf(store.getState().model)).toBeNull();
});

test("the history holds 200 steps", () => {
  for (let fret = 0; fret <= 200; fret++) store.apply(enterFret(fret % 40));
  expect(store.getState().undoStack).toHaveLength(200);
  for (let step = 0; step < 300; step++) store.undo();
  expect(fretOf(store.getState().model)).toBe(0);
});

test("a group is one step with the first edit's label, and ends with the document", () => {
  const { model } = store.getState();
  store.group(() => {
    store.group(() => store.apply(enterFret(1)));
    store.apply(enterFret(2));
  });
  store.group(() => {});
  expect(store.getState().undoStack).toHaveLength(1);
  store.undo();
  expect(store.getState().model).toBe(model);

  expect(() => store.group(() => store.undo())).toThrow("scoreStore.undo cannot run inside scoreStore.group");
  expect(() => store.group(() => store.redo())).toThrow("scoreStore.redo cannot run inside scoreStore.group");

  const other = song("w");
  store.group(() => {
    store.apply(enterFret(1));
    store.replaceDocument(other);
    store.apply(enterFret(2));
  });
  store.undo();
  expect(store.getState().model).toBe(other);
});

test("playback refuses edits and keeps the redo stack; each action notifies once", () => {
  store.apply(enterFret(1));
  store.undo();
  playback.setIsPlaying(true);
  const before = store.getState();
  expect(store.apply(enterFret(2))).toBe(false);
  store.redo();
  expect(store.getState()).toBe(before);

  playback.setIsPlaying(false);
  let calls = 0;
  const unsubscribe = store.subscribe(() => calls++);
  store.redo();
  store.apply(enterFret(3));
  store.apply(() => null);
  store.setSelection(store.getState().selection);
  store.markSaved("/a.quavrelle");
  unsubscribe();
  expect(calls).toBe(4);
});

test("a cursor on a grace note leaves it when the grace note goes, and else stays the very same", () => {
  const focus = { ...at(0, 0), string: 1, isGrace: true as const };
  const withGrace = updateBeat(song("w"), focus, (beat) => ({
    ...beat,
    grace: { type: "beforeBeat" as const, duration: "eighth" as const, notes: [{ string: 1, fret: 2 }] },
  }));
  store.replaceDocument(withGrace);
  store.setSelection({ anchor: focus, focus });
  const { selection } = store.getState();
  const keepGrace: EditCommand = ({ model, selection }) => ({
    model: updateBeat(model, focus, (beat) => ({ ...beat, text: "x" })),
    selection,
    label: "command.beatText",
  });
  store.apply(keepGrace);
  expect(store.getState().selection).toBe(selection);
  store.apply(enterFret(1));
  expect(store.getState().selection.focus).toEqual({ ...at(0, 0), string: 1 });
});

test("without tablature the cursor comes to a note of each beat, where another string can be chosen", () => {
  const melody = song("q@2:5 q@3:2,1:7 h@2:3 | rw");
  store.replaceDocument(withFields(melody, { "tracks[0].showTablature": false }));
  const stringAt = (bar: number, beat: number, string: number) => {
    store.setSelection(collapseTo({ ...at(bar, beat), string }));
    return store.getState().selection.focus.string;
  };
  expect(store.getState().selection.focus.string).toBe(2);
  expect([stringAt(0, 1, 2), stringAt(0, 1, 4), stringAt(0, 2, 4), stringAt(0, 1, 1)]).toEqual([3, 4, 2, 1]);
  expect(stringAt(1, 0, 1)).toBe(1);
});

const asMelody = { "tracks[0].showTablature": false };

test.each<[what: string, command: EditCommand, string: number, shown?: Record<string, unknown>]>([
  ["comes to a note of the next beat when its own is deleted", deleteBeat(), 2],
  ["comes to a pasted note", pasteBeats(extractBeats(song("q@4:2"), collapseTo(at(0)))!), 4],
  ["keeps its string where its beat gets another length", setDuration("eighth"), 1],
  ["comes to a note when tablature is hidden", setStaffDisplay(0, { showTablature: false }), 3, {}],
])("without tablature the cursor %s", (_, command, string, shown = asMelody) => {
  store.replaceDocument(withFields(song("q@3:5 q@2:3 h@1:0"), shown));
  store.setSelection(collapseTo({ ...at(0), string: 1 }));
  store.apply(command);
  expect(store.getState().selection.focus.string).toBe(string);
});

test.each([
  ["in its bar", 1, at(0, 2)],
  ["into the next one", 3, at(1)],
])("a cursor that stays while others write before it goes with its note %s", (_, beatIndex, after) => {
  store.replaceDocument(song("q q q q | q h."));
  store.setSelection(collapseTo(at(0, beatIndex)));
  const insertAhead: EditCommand = (state) => insertBeat()({ ...state, selection: collapseTo(at(0)) });
  const reflow = { pushOverflow: true, fillShortage: true };
  store.apply(insertAhead, 0, { keepsSelection: true, reflow });
  expect(store.getState().selection).toEqual(collapseTo(after));
});

test("mute, solo and tone follow their tracks", () => {
  const reorder =
    (...order: number[]): EditCommand =>
    ({ model, selection }) => ({
      model: withTracks(
        model,
        order.map((index) => model.tracks[index]!),
      ),
      selection,
      label: "command.moveTrack",
      change: { tracks: order },
    });
  const three = song("w\nw\nw");
  store.replaceDocument(three);
  playback.resetForDocument(three);
  playback.toggleTrackMute(1);
  playback.toggleTrackMute(2);
  playback.setTrackTone(2, 30);

  const { mutedTracks } = playback.getState();
  store.apply(enterFret(5));
  expect(playback.getState().mutedTracks).toBe(mutedTracks);
  store.apply(reorder(1, 2));
  expect(playback.getState()).toMatchObject({ mutedTracks: [0, 1], toneKnobs: { 1: 30 } });
  store.apply(reorder(1, 0));
  const { mutedTracks: both, toneKnobs } = playback.getState();
  expect([both, toneKnobs]).toEqual([[1, 0], { 0: 30 }]);
  store.apply(reorder(1));
  expect(playback.getState()).toMatchObject({ mutedTracks: [0], toneKnobs: {} });
  store.undo();
  expect(playback.getState()).toMatchObject({ mutedTracks: [1, 0], toneKnobs });
});

const three = song("q\nbass: q\ndrums: q");
const hide = (...hidden: number[]) =>
  withTracks(
    three,
    three.tracks.map((track, index) =>
      hidden.includes(index) ? { ...track, isVisibleOnMultiTrack: false } : track,
    ),
  );

test.each<[ScoreViewMode, SongModel, number, number[]]>([
  ["multi", hide(1), 0, [0, 2]],
  ["multi", hide(0, 1, 2), 1, [1]],
  ["single", hide(1), 1, [1]],
  ["single", three, 9, [0]],
  ["multi", withTracks(three, []), 0, []],
])("tracks shown in the %s view (%#)", (mode, model, focused, expected) =>
  expect(scoreViewTracks(model, mode, focused)).toEqual(expected),
);
