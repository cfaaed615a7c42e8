import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { edited } from "./testing/edited.ts";
import { setTuning } from "./tracks.ts";

const guitar = [40, 45, 50, 55, 59, 64];
const bass = [28, 33, 38, 43];

test.each([
  ["the highest note moves to the last string", "clamp", "q@6:3,5:2", "q@4:2"],
  ["behind those that stay", "clamp", "q@6:3,5:2,1:0", "q@1:0,4:2"],
  ["unless that string is taken", "clamp", "q@4:5,5:2", "q@4:5"],
  ["or all go", "delete", "q@6:3,1:0 q@5:2", "q@1:0 rq"],
] as const)("notes on lost strings: %s", (_, rule, before, after) => {
  const changed = edited(song(before), at(0), setTuning(0, bass, rule))?.model;
  expect(changed?.tracks[0]?.bars).toEqual(song(after).tracks[0]?.bars);
});

test("grace notes follow the same rule, and bars without lost notes are kept", () => {
  const before = withFields(song("q | w"), {
    "tracks[0].bars[0].voices[0].beats[0].grace": {
      type: "beforeBeat",
      notes: [{ string: 6, fret: 1 }],
      duration: "sixteenth",
      run: [{ notes: [{ string: 2, fret: 3 }] }],
    },
  });
  const bars = edited(before, at(0), setTuning(0, bass, "delete"))?.model.tracks[0]?.bars;
  expect(bars?.[0]?.voices[0]?.beats[0]?.grace).toEqual({
    type: "beforeBeat",
    notes: [{ string: 2, fret: 3 }],
    duration: "eighth",
  });
  expect(bars?.[1]).toBe(before.tracks[0]?.bars[1]);
});

test("the name of the old tuning goes, and the cursor stays on a string", () => {
  const named = withFields(song("q"), { "tracks[0].tuningName": "Standard" });
  const changed = edited(named, { ...at(0), string: 6 }, setTuning(0, bass, "clamp"))!;
  expect(changed.model.tracks[0]).not.toHaveProperty("tuningName");
  expect(changed.selection.focus.string).toBe(4);
});

test.each([
  ["the same strings", 0, guitar],
  ["no strings", 0, []],
  ["eleven strings", 0, Array(11).fill(40)],
  ["a string out of range", 0, [40, 128]],
  ["drums", 1, guitar],
  ["a track that is not there", 2, guitar],
])("not tuned: %s", (_, trackIndex, tuning) =>
  expect(edited(song("w\ndrums: w"), at(0), setTuning(trackIndex, tuning, "clamp"))).toBeNull(),
);
