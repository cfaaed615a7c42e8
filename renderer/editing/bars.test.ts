import {
  type BarModel,
  compact,
  type EditCommand,
  type SongModel,
  type SustainPedal,
} from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { describe, expect, test } from "vitest";
import {
  deleteBar,
  insertBar,
  setBarNumberDisplay,
  setClef,
  setTimeSignature,
  toggleSystemBreak,
} from "./bars.ts";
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

test("the cursor goes to the new bar, and from a deleted one to its successor or the new last", () => {
  const places = song("q q q q / h h | w | w");
  expect(edited(places, { ...at(0, 3, 0, 1), string: 4 }, insertBar())?.selection.focus).toEqual({
    ...at(1),
    string: 4,
  });
  expect(edited(places, at(0, 2, 0, 1), deleteBar())?.selection.focus).toEqual(at(0));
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

describe("system breaks", () => {
  const eight = song(
    "w | w | w | w | w | w | w | w\npiano: w | w | w | w | w | w | w | w\nstaff: w | w | w | w | w | w | w | w",
  );
  const breaksOf = ({ systemBreaks, tracks }: SongModel) => [
    systemBreaks,
    ...tracks.map((track) => track.systemBreaks),
  ];

  test("they go with their bars", () => {
    const broken = { ...eight, systemBreaks: [2, 3, 6] };
    expect(edited(broken, at(2), deleteBar())?.model.systemBreaks).toEqual([2, 5]);
    expect(edited(broken, at(2), insertBar())?.model.systemBreaks).toEqual([2, 4, 7]);
  });

  test("they are the song's or those of all staves of an instrument", () => {
    const ofSong = toggleSystemBreak({ kind: "song" });
    const ofPiano = toggleSystemBreak({ kind: "track", trackIndex: 1 });
    const both = edited(eight, at(3), ofSong, ofPiano)!.model;
    expect(breaksOf(both)).toEqual([[3], undefined, [3], [3]]);
    expect(edited(both, at(3), ofSong, ofPiano)?.model).toEqual(eight);
  });

  test("none is set at the first bar or for a track that is not there", () => {
    expect(edited(eight, at(0), toggleSystemBreak({ kind: "song" }))).toBeNull();
    expect(edited(eight, at(1), toggleSystemBreak({ kind: "track", trackIndex: 9 }))).toBeNull();
  });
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

test("empty bars go with a new time signature, up to the next one; written ones stay", () => {
  const before = song("rw | q rh rq | rw+text=Solo | 2/4 rh\ndrums: rh rq rq | rw | q rh | rh");
  const after = edited(before, at(0), setTimeSignature({ numerator: 3, denominator: 4 }));
  expect(after?.model.tracks).toEqual(
    song("rh rq | q rh rq | rw+text=Solo | rh\ndrums: rh rq | rh rq | q rh | rh").tracks,
  );
});

test("a clef belongs to one bar of one staff, and the treble clef is not stored", () => {
  const piano = song("piano: w | w\nstaff: w | w");
  expect(edited(piano, at(1), setClef("c3"))?.model).toEqual(song("piano: w | +clef=c3 w\nstaff: w | w"));
  expect(edited(piano, at(1), setClef("c3"), setClef("g2"))?.model).toStrictEqual(piano);
  expect(edited(piano, at(1), setClef("g2"))).toBeNull();
  expect(edited(piano, at(1), setBarNumberDisplay(null))).toBeNull();
});
