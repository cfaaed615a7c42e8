import { type EditCommand, type Selection, updateBeat, updateVoice } from "@quavrelle/model";
import { at, deepFreeze, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../playback-store.ts";
import { createScoreStore } from "../score-store.ts";

const push = { pushOverflow: true, fillShortage: false };
const fill = { pushOverflow: false, fillShortage: true };
const pushAndFill = { pushOverflow: true, fillShortage: true };

const cursorAt = (barIndex: number, beatIndex: number): Selection => {
  const position = { ...at(barIndex, beatIndex), string: 1 };
  return { anchor: position, focus: position };
};

const lengthen =
  (duration: "half" | "whole"): EditCommand =>
  ({ model, selection }) => ({
    model: updateBeat(model, selection.focus, (beat) => ({ ...beat, duration })),
    selection,
    label: "command.setDuration",
  });

function edited(before: string, cursor: Selection, command: EditCommand, reflow: typeof push) {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(deepFreeze(song(before)));
  store.setSelection(cursor);
  store.apply(command, 0, { reflow });
  return store.getState();
}

test.each([
  ["push", push, "q q q q~ | ~q q q q | q", "w | w | w"],
  ["push and fill", pushAndFill, "q q q q~ | ~q q q q | q rh rq", "w | w | w"],
  ["fill only", fill, "q q q h | q q q q", "w | w"],
])("the last beat of a bar becomes too long: %s", (_, options, guitar, other) => {
  const { model, selection } = edited("q q q q | q q q q\nw | w", cursorAt(0, 3), lengthen("half"), options);
  const expected = song(`${guitar}\n${other.replace("w | w | w", "w | w | rw")}`);
  expect(model.tracks.map(({ bars }) => bars)).toEqual(expected.tracks.map(({ bars }) => bars));
  expect(model.masterBars).toEqual(expected.masterBars);
  expect(selection).toEqual(cursorAt(0, 3));
});

test.each([
  ["a drum beat moves whole", "drums: q q q q", 3, "half", "drums: q q q | h"],
  ["a tuplet beat moves whole", "q q q 3(q)", 3, "whole", "q q q | 3(w)"],
  ["a drum beat longer than any bar stays", "drums: 2/4 h | h", 0, "whole", "drums: 2/4 w | h"],
  [
    "a pickup takes what comes",
    "q q q q | +isAnacrusis q | w",
    3,
    "half",
    "q q q q~ | +isAnacrusis ~q q | w",
  ],
  ["a length is cut into tied values", "q. q. h", 1, "whole", "q. h~ ~e~ | ~h.. e~ | ~q."],
] as const)("%s", (_, before, beatIndex, duration, after) => {
  const { model } = edited(before, cursorAt(0, beatIndex), lengthen(duration), push);
  expect(model).toEqual(song(after));
});

test("only the voice that was edited is refitted, and new bars of other voices are rests", () => {
  const { model } = edited("h h / h h", { ...cursorAt(0, 1) }, lengthen("whole"), push);
  expect(model).toEqual(song("h h~ / h h | ~h"));
});

test("bars that were inserted or held other notes are left alone", () => {
  const before = song("q q q q q | w");
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(before);
  const insertBar: EditCommand = ({ model, selection }) => ({
    model: {
      ...model,
      masterBars: [{}, ...model.masterBars],
      tracks: model.tracks.map((track) => ({
        ...track,
        bars: [...song("rw").tracks[0]!.bars, ...track.bars],
      })),
    },
    selection,
    label: "command.insertBar",
  });
  store.apply(insertBar, 0, { reflow: push });
  const otherNotes: EditCommand = ({ model, selection }) => ({
    model: updateVoice(model, at(1, 0), (voice) => ({ beats: voice.beats.toReversed() })),
    selection,
    label: "command.setFret",
  });
  store.apply(otherNotes, 0, { reflow: push });
  expect(store.getState().model).toEqual(song("rw | q q q q q | w"));
});

test("the cursor goes with a beat that moves into the next bar", () => {
  const { selection } = edited("drums: q q q q | w", cursorAt(0, 3), lengthen("half"), push);
  expect(selection.focus).toMatchObject({ barIndex: 1, beatIndex: 0 });
});
