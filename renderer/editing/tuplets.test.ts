import { type EditCommand, TICKS_PER_QUARTER, voiceTotalTicks } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { toggleRest } from "./beats.ts";
import { cursor, edited, range } from "./testing/edited.ts";
import { clearTuplets, startTuplet } from "./tuplets.ts";

test.each<[string, string, ReturnType<typeof cursor>, EditCommand, string]>([
  ["in an empty bar", "rw", cursor(0), startTuplet(3, "eighth"), "3(re re re) rq rh"],
  ["begun by a note", "q rq rh", cursor(0), startTuplet(3, "eighth"), "3(q rq rq) rh"],
  ["in a bar that was short", "e rq rh", cursor(0), startTuplet(3, "eighth"), "3(e re re) rq rh"],
  ["in a full bar within the note", "q. e h", cursor(0), startTuplet(3, "quarter"), "3(e. re. re.) e h"],
  ["of notes that are too few", "e e q h", range(0, 1), startTuplet(3, "quarter"), "3(e e re) q h"],
  ["of notes that differ", "e e q h", range(0, 2), startTuplet(5, "quarter"), "5(e e q re) h"],
  [
    "in each bar",
    "h q q | q rq h",
    { anchor: at(0, 1), focus: at(1) },
    startTuplet(3, "quarter"),
    "h 3(q q rq) | 3(q rq rq) h",
  ],
  [
    "of notes that were too long for the bar",
    "h. e@1:5 e@1:7 | e@1:8 re rq rh",
    { anchor: at(1), focus: at(0, 1) },
    startTuplet(3, "quarter"),
    "h. 3(e@1:5 e@1:7 e@1:8) | rw",
  ],
  [
    "of a downbeat and the rests before it",
    "h. re re | e re rq rh",
    { anchor: at(1), focus: at(0, 1) },
    startTuplet(3, "quarter"),
    "h. 3(re re re) | 3(e re re) rq rh",
  ],
  ["of another ratio", "3(e e e) rq h", cursor(1), startTuplet(5, "quarter"), "5(e e e re re) h"],
  ["and there in a full bar", "3(e e e) q h", cursor(1), startTuplet(6, "quarter"), "6(s s s rs rs rs) q h"],
  ["cleared at one of its notes", "3(e e e) re re h", cursor(1), clearTuplets(), "e e e re h"],
  ["cleared with its rests", "q 3(q rq rq) q", cursor(3), clearTuplets(), "q q rq q"],
  ["the others stay", "3(e e e e e e) h", cursor(4), clearTuplets(), "3(e e e) e e e h"],
])("a tuplet stays whole: %s", (_, before, place, command, after) =>
  expect(edited(before, place, command)?.model).toEqual(song(after)),
);

test("a rest that is selected behind a tuplet keeps its time when that is cleared", () => {
  const divided = edited("q@1:1 q@1:2 q@1:3 q@1:4", cursor(0), startTuplet(3, "quarter"))!.model;
  const silent = edited(divided, cursor(3), toggleRest())!.model;
  const { beats } = edited(silent, range(0, 3), clearTuplets())!.model.tracks[0]!.bars[0]!.voices[0]!;
  const third = beats.findIndex(({ notes }) => notes[0]?.fret === 3);
  expect(voiceTotalTicks({ beats: beats.slice(0, third) })).toBe(2 * TICKS_PER_QUARTER);
});
