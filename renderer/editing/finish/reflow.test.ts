import {
  beatDurationTicks,
  type EditCommand,
  isPercussionNote,
  mapList,
  NOTE_VALUES,
  type Selection,
  type SongModel,
  updateVoice,
  withField,
  withTrueTies,
} from "@quavrelle/model";
import { anySong, at, deepFreeze, song } from "@quavrelle/model/testing";
import * as fc from "fast-check";
import { expect, test } from "vitest";
import { createPlaybackStore } from "../../state/index.ts";
import { insertBeat, setDuration } from "../beats.ts";
import { createScoreStore } from "../score-store.ts";
import type { ReflowOptions } from "./reflow.ts";

const push = { pushOverflow: true, fillShortage: false };
const fill = { pushOverflow: false, fillShortage: true };
const pushAndFill = { pushOverflow: true, fillShortage: true };

const cursorAt = (barIndex: number, beatIndex: number): Selection => {
  const position = { ...at(barIndex, beatIndex), string: 1 };
  return { anchor: position, focus: position };
};

function edited(before: SongModel, cursor: Selection, command: EditCommand, reflow: ReflowOptions) {
  const store = createScoreStore(createPlaybackStore());
  store.replaceDocument(deepFreeze(before));
  store.setSelection(cursor);
  store.apply(command, 0, { reflow });
  return store.getState();
}

test.each([
  ["push", push, "q q q q~ | ~q q q q | q", "w | w | w"],
  ["push and fill", pushAndFill, "q q q q~ | ~q q q q | q rq rh", "w | w | w"],
  ["fill only", fill, "q q q h | q q q q", "w | w"],
])("the last beat of a bar becomes too long: %s", (_, options, guitar, other) => {
  const { model, selection } = edited(
    song("q q q q | q q q q\nw | w"),
    cursorAt(0, 3),
    setDuration("half"),
    options,
  );
  const expected = song(`${guitar}\n${other.replace("w | w | w", "w | w | rw")}`);
  expect(model.tracks.map(({ bars }) => bars)).toEqual(expected.tracks.map(({ bars }) => bars));
  expect(model.masterBars).toEqual(expected.masterBars);
  expect(selection).toEqual(cursorAt(0, 3));
});

test.each([
  ["a drum is struck in its time", "drums: q q q q | h h", 2, "half", "drums: q q h | q h q"],
  ["and no bar is added for the silence behind it", "drums: q q h", 0, "half", "drums: h q q"],
  ["a tuplet beat moves whole", "q q q 3(q)", 3, "whole", "q q q | 3(w)"],
  ["a tuplet stays together", "e. s q q 3(e e e)", 1, "eighth", "e. e q q | 3(e e e)"],
  ["one longer than any bar stays", "2/4 3(q) | h", 0, "whole", "2/4 3(w) | h"],
  ["rests that end the bar give way first", "q q re rq. | w", 0, "half", "h q rq | w"],
  ["and what is left of them is one with those before", "h q q | q rq rh", 1, "half", "h h | q q rh"],
  ["and as loud", "h h | rw+dynamics=p", 0, "whole", "w | h rh+dynamics=p"],
  ["but none of a tuplet with notes", "q h 3(e re re) | q rh.", 0, "half", "h h | 3(e re re) q rh"],
  ["those of the next bar, too", "h h | h rh | w", 0, "whole", "w | h h | w"],
  ["and show the beats of what is left of them", "q q q e e | rw", 4, "quarter", "q q q e e~ | ~e re rq rh"],
  [
    "a pickup takes what comes",
    "q q q q | +isAnacrusis q | w",
    3,
    "half",
    "q q q q~ | +isAnacrusis ~q q | w",
  ],
  [
    "the last part of a cut note slides on",
    "h. q+slide=shift | q@1:5 h.",
    1,
    "half",
    "h. q~ | ~q+slide=shift q@1:5 h~ | ~q",
  ],
  [
    "and is under the same octave sign",
    "h. q+ottava=8va | h. rq",
    1,
    "half",
    "h. q+ottava=8va~ | ~q+ottava=8va h.",
  ],
  [
    "a length is cut into tied values that show the beats",
    "q. q. h",
    1,
    "whole",
    "q. e~ ~h~ | ~h.. e~ | ~q.",
  ],
  ["also those of 6/8", "6/8 e h e", 1, "whole", "6/8 e q~ ~q.~ | ~q. e"],
  [
    "but vibrato has the longest of them",
    "q. q.+vibrato=slight q",
    1,
    "whole",
    "q. h+vibrato=slight~ ~e~ | ~h.. e~ | ~e",
  ],
] as const)("%s", (_, before, beatIndex, duration, after) => {
  const { model } = edited(song(before), cursorAt(0, beatIndex), setDuration(duration), push);
  expect(model).toEqual(song(after));
});

test.each([
  ["q h q", "e h q re"],
  ["6/8 w", "6/8 e re re rq re"],
  ["6/4 w", "6/4 e re rq rq rh rq"],
  ["q h e 6(s s s)", "e h e 6(s s s rs rs rs)"],
])("the rests that fill %j show its beats or complete its tuplet", (before, after) => {
  const { model } = edited(song(before), cursorAt(0, 0), setDuration("eighth"), fill);
  expect(model).toEqual(song(after));
});

test("a bar with a part of a tuplet is filled to its end", () => {
  const { model } = edited(song("3(e e e) q h | rw"), cursorAt(0, 1), insertBeat(), pushAndFill);
  expect(model).toEqual(song("3(e re e) 3(e) q 3(re re) rq | h rh"));
});

test("only the voice that was edited is refitted, and new bars of other voices are rests", () => {
  const { model } = edited(song("h h / h h"), cursorAt(0, 1), setDuration("whole"), push);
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
    change: { bars: { at: 0, removed: 0, added: 1 } },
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
  const { selection } = edited(song("q q q 3(q) | w"), cursorAt(0, 3), setDuration("half"), push);
  expect(selection.focus).toMatchObject({ barIndex: 1, beatIndex: 0 });
});

/** Bars that repeat others have notes that nobody sees. */
const withoutSimiles = (model: SongModel): SongModel =>
  mapList(model, "tracks", (track) => mapList(track, "bars", (bar) => withField(bar, "simileMark", null)));

test.each([
  ["that move on", "q q 3(q) | w", "half", at(1)],
  ["with the first part of one that is cut there, too", "q q h | w", "whole", at(1, 1)],
] as const)("a selection stays with its beats: %s", (_, before, value, focus) => {
  const selected = { anchor: at(0, 1), focus: at(0, 2) };
  const { selection } = edited(song(before), selected, setDuration(value), push);
  expect(selection).toEqual({ anchor: at(0, 1), focus });
});

test("pushing on loses nothing: the notes keep their length and order", () => {
  const voiceOf = ({ tracks }: SongModel) => tracks[0]!.bars.flatMap((bar) => bar.voices[0]?.beats ?? []);
  // Of a drum only the stroke counts: where it is cut, a tied one is struck again.
  const lengthOf = (model: SongModel) =>
    voiceOf(model)
      .filter(({ notes }) => notes.length > 0 && !notes.some(isPercussionNote))
      .reduce((sum, beat) => sum + beatDurationTicks(beat), 0);
  const struckIn = (model: SongModel) =>
    voiceOf(model).flatMap(({ notes }) =>
      notes
        .filter((note) => !note.tiedToPrevious || isPercussionNote(note))
        .map(({ tiedToPrevious: _, slide: __, hammerPullToNext: ___, ...note }) => note),
    );
  fc.assert(
    fc.property(
      // Ties that lead nowhere are struck, sooner or later.
      anySong.map((model) => withTrueTies(withoutSimiles(model))),
      fc.nat(3),
      fc.nat(4),
      fc.constantFrom(...NOTE_VALUES),
      (before, bar, beat, value) => {
        const command = setDuration(value);
        const plain = edited(before, cursorAt(bar, beat), command, {
          pushOverflow: false,
          fillShortage: false,
        });
        const pushed = edited(before, cursorAt(bar, beat), command, push);
        expect(lengthOf(pushed.model)).toBeCloseTo(lengthOf(plain.model), 6);
        expect(struckIn(pushed.model)).toEqual(struckIn(plain.model));
        for (const { bars } of pushed.model.tracks) expect(bars).toHaveLength(pushed.model.masterBars.length);
      },
    ),
  );
});
