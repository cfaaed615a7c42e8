import {
  type BarModel,
  collapseTo,
  compact,
  type EditCommand,
  type MasterBarModel,
  type SongModel,
  type SustainPedal,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { deleteBar, insertBar } from "./bar-list.ts";
import { edited } from "./testing/edited.ts";

test.each<[string, EditCommand, number, string, string]>([
  ["a new bar is full of rests", insertBar(), 0, "3/4 h. | h.", "3/4 h. | rh rq | h."],
  [
    "also in odd times, in every track",
    insertBar(),
    0,
    "7/8 h..\nbass: h..",
    "7/8 h.. | rh rq re\nbass: h.. | rh rq re",
  ],
  [
    "a new bar takes the clef, nothing else",
    insertBar(),
    0,
    "+clefOttava=8vb +simileMark=simple w / w",
    "+clefOttava=8vb +simileMark=simple w / w | +clefOttava=8vb rw",
  ],
  ["the time signature of a deleted bar goes on", deleteBar(), 1, "w | 6/8 h. | q. q.", "w | 6/8 q. q."],
  ["unless the next bar sets its own", deleteBar(), 1, "w | 6/8 h. | 3/4 h.", "w | 3/4 h."],
  ["the last bar can go", deleteBar(), 1, "w | 6/8 h.", "w"],
])("%s", (_, command, barIndex, before, after) =>
  expect(edited(song(before), at(barIndex), command)?.model).toEqual(song(after)),
);

test("the only bar stays", () => expect(edited(song("w"), at(0), deleteBar())).toBeNull());

test.each([
  [
    "go at once, in all tracks",
    at(1, 1),
    at(2),
    "w | q h. | h h | w\nbass: w | h h | w | w",
    "w | w\nbass: w | w",
  ],
  ["whichever way they are selected", at(2), at(1), "w | h h | 3/4 h. | h.", "w | 3/4 h."],
  ["with a repeat that lies within them", at(1), at(2), "w |: w | w :| w", "w | w"],
  ["and leave one that reaches further", at(0), at(1), "|: w | w | w | w :|", "|: w | w :|"],
  ["but all leave a silent one", at(0), at(2), "3/4 h. |: h. | 4/4 w :|", "3/4 rh rq"],
])("selected bars %s", (_, anchor, focus, before, after) => {
  const result = edited(song(before), { anchor, focus }, deleteBar());
  expect(result?.model).toEqual(song(after));
  expect(result?.selection).toEqual(collapseTo(at(Math.min(anchor.barIndex, focus.barIndex, 1))));
});

test("the cursor goes to the new bar in its voice, and from a deleted one to its successor or the new last", () => {
  const places = song("q q q q / h h | w | w");
  expect(edited(places, { ...at(0, 3, 0, 1), string: 4 }, insertBar())?.selection.focus).toEqual({
    ...at(1, 0, 0, 1),
    string: 4,
  });
  expect(edited(places, at(0, 1, 0, 1), deleteBar())?.selection.focus).toEqual(at(0, 0, 0, 1));
  expect(edited(places, at(2), deleteBar())?.selection.focus).toEqual(at(1));
});

test("keys go on after the bar that set them is deleted: the song's and the staff's own", () => {
  const key = { accidentals: 2, mode: "major" };
  const staffKey = { accidentals: -3, mode: "minor" };
  const keys = withFields(song("w | w | w"), {
    "masterBars[1].keySignature": key,
    "tracks[0].bars[1].keySignature": staffKey,
  });
  const changed = edited(keys, at(1), deleteBar())?.model;
  expect(changed?.masterBars).toEqual([{}, { keySignature: key }]);
  expect(changed?.tracks[0]?.bars[1]?.keySignature).toEqual(staffKey);
});

/** A song of whole notes with these bars, and one more without anything. */
const barsOf = (...masterBars: readonly MasterBarModel[]): SongModel => ({
  ...song([...masterBars, {}].map(() => "w").join("|")),
  masterBars: [...masterBars, {}],
});

const tempo = (bpm: number, position = 0) => ({ tempoChanges: [{ position, bpm }] });

test.each<[string, readonly MasterBarModel[], number, readonly MasterBarModel[]]>([
  ["the tempo", [{}, tempo(200), {}], 1, [{}, tempo(200)]],
  ["the tempo it ended with", [{}, tempo(200, 0.5), {}], 1, [{}, tempo(200)]],
  ["no tempo that the next bar replaces", [{}, tempo(200), tempo(90)], 1, [{}, tempo(90)]],
  ["no tempo that is there already", [tempo(90), tempo(90), {}], 1, [tempo(90), {}]],
  ["a section", [{}, { section: { text: "Verse" } }, {}], 1, [{}, { section: { text: "Verse" } }]],
  ["the C sign", [{ timeSignatureCommon: true }, {}], 0, [{ timeSignatureCommon: true }]],
  [
    "the start of a repeat",
    [{ repeatStart: true }, { repeatEnd: { count: 2 } }],
    0,
    [{ repeatEnd: { count: 2 }, repeatStart: true }],
  ],
  [
    "its end",
    [{ repeatStart: true }, { repeatEnd: { count: 2 } }],
    1,
    [{ repeatStart: true, repeatEnd: { count: 2 } }],
  ],
  ["a double bar line", [{}, { isDoubleBar: true }, {}], 1, [{ isDoubleBar: true }, {}]],
  [
    "none where there is one",
    [{ barLineRight: "heavy" }, { isDoubleBar: true }],
    1,
    [{ barLineRight: "heavy" }],
  ],
  ["nothing of a repeated bar", [{}, { repeatStart: true, repeatEnd: { count: 2 } }, {}], 1, [{}, {}]],
  [
    "segno to the next, D.S. to the last",
    [{}, { directions: ["segno", "dalSegno"] }, {}],
    1,
    [{ directions: ["dalSegno"] }, { directions: ["segno"] }],
  ],
  ["Fine to the last", [{}, { directions: ["fine"] }, {}], 1, [{ directions: ["fine"] }, {}]],
  [
    "the rest of an ending",
    [{}, { alternateEndings: [1] }, { repeatEnd: { count: 2 } }, { alternateEndings: [2] }],
    1,
    [{}, { alternateEndings: [1], repeatEnd: { count: 2 } }, { alternateEndings: [2] }],
  ],
  [
    "the repeat of a whole ending",
    [{}, { alternateEndings: [1], repeatEnd: { count: 2 } }, { alternateEndings: [2] }],
    1,
    [{ repeatEnd: { count: 2 } }, {}],
  ],
  [
    "a number to the endings behind",
    [
      {},
      { alternateEndings: [1], repeatEnd: { count: 2 } },
      { alternateEndings: [2], repeatEnd: { count: 2 } },
      { alternateEndings: [3] },
    ],
    1,
    [{}, { alternateEndings: [1], repeatEnd: { count: 2 } }, { alternateEndings: [2] }],
  ],
])("a deleted bar hands on %s", (_, before, barIndex, after) =>
  expect(edited(barsOf(...before), at(barIndex), deleteBar())?.model).toEqual(barsOf(...after)),
);

test("a track keeps the sound that began in a deleted bar, also where the song begins anew", () => {
  const distorted = { position: 0.5, midiProgram: 30 };
  const before = withFields(song("w | w | w"), { "tracks[0].bars[1].soundChanges": [distorted] });
  const shorter = edited(before, at(1), deleteBar())!.model;
  expect(shorter.tracks[0]!.bars[1]!.soundChanges).toEqual([{ ...distorted, position: 0 }]);
  expect(edited(shorter, at(0), deleteBar())?.model.tracks[0]).toMatchObject({ midiProgram: 30 });
});

test("a new bar swings, and belongs to the ending around it", () => {
  const swing = { tripletFeel: "triplet8th" } as const;
  const ending = { ...swing, alternateEndings: [1] };
  expect(edited(barsOf(swing, ending, ending), at(0), insertBar())?.model.masterBars[1]).toEqual(swing);
  expect(edited(barsOf(swing, ending, ending), at(1), insertBar())?.model.masterBars[2]).toEqual(ending);
});

/** "d", "u" and so on at the middle of the bar; "0d" at its start, "1u" at its end. */
const marks = (text: string): readonly SustainPedal[] | undefined =>
  text === "-"
    ? undefined
    : text.split(",").map((mark) => ({
        position: mark.length > 1 ? Number(mark[0]) : 0.5,
        type: mark.endsWith("d") ? "down" : "up",
      }));

test.each([
  ["a pressed pedal stays down", "d u", 0, "0d,u"],
  ["a lifted pedal stays up", "d u d", 1, "d 0u,d"],
  ["what ends within the bar goes with it", "d,u d u", 0, "d u"],
  ["the new last bar lifts the pedal", "d - u", 2, "d 1u"],
  ["a pedal pressed in the last bar is gone", "d,u d", 1, "d,u"],
])("deleting a bar with pedal marks: %s", (_, before, barIndex, after) => {
  const withMarks = (text: string): SongModel => {
    const bars = text
      .split(" ")
      .map((bar) => ({ ...song("w").tracks[0]!.bars[0]!, sustainPedals: marks(bar) }));
    const plain = song(bars.map(() => "w").join("|"));
    return { ...plain, tracks: [{ ...plain.tracks[0]!, bars: bars.map((bar) => compact<BarModel>(bar)) }] };
  };
  expect(edited(withMarks(before), at(barIndex), deleteBar())?.model).toEqual(withMarks(after));
});
