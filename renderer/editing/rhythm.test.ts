import type { EditCommand, Selection } from "@quavrelle/model";
import { at, song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import {
  changeDuration,
  deleteBeat,
  insertBeat,
  insertBeatAfter,
  setDuration,
  setNoteBeatRhythm,
  setRest,
  setTuplet,
  toggleDot,
  toggleDoubleDot,
  toggleRest,
} from "./beats.ts";
import { cursor, edited, range } from "./testing/edited.ts";

test.each<[string, string, Selection, EditCommand, string | null]>([
  ["longer values end at the whole note", "w h", range(0, 1), changeDuration("longer"), "w w"],
  ["nothing is longer than a whole note", "w w", range(0, 1), changeDuration("longer"), null],
  ["a shorter note keeps its dot and tuplet", "3(q. q)", cursor(0), changeDuration("shorter"), "3(e. q)"],
  ["a value is given to the whole range", "q h re", range(0, 2), setDuration("half"), "h h rh"],
  ["dots go when all have them", "q. h.", range(0, 1), toggleDot(), "q h"],
  ["dots come when one lacks them", "q. h e..", range(0, 2), toggleDot(), "q. h. e."],
  ["two dots are not one", "q.", cursor(0), toggleDoubleDot(), "q.."],
  ["a triplet", "e e q", range(0, 1), setTuplet(3), "3(e e) q"],
  ["twelve in the time of eight", "e", cursor(0), setTuplet(12), "12(e)"],
  ["no tuplet of four", "e", cursor(0), setTuplet(4), null],
  ["plain notes again", "3(e e) q", range(0, 2), setTuplet(null), "e e q"],
  ["plain notes stay", "e", cursor(0), setTuplet(null), null],
  ["a note's dot alone", "q.", cursor(0), setNoteBeatRhythm({ dots: 0 }), "q"],
  ["a note's value alone", "q.", cursor(0), setNoteBeatRhythm({ duration: "half" }), "h."],
  ["not for rests", "rq.", cursor(0), setNoteBeatRhythm({ dots: 0 }), null],
])("%s", (_, before, selection, command, after) =>
  expect(edited(before, selection, command)?.model ?? null).toStrictEqual(after && song(after)),
);

test.each<[string, string, EditCommand, string | null]>([
  ["all but the notes stays", "q.+dynamics=pp", toggleRest(), "rq.+dynamics=pp"],
  ["a rest stays one", "rq", toggleRest(), null],
  ["a note becomes a rest of its own length", "q", setRest("half", 1), "rq"],
  ["a rest gets another length", "rq.", setRest("half"), "rh."],
  ["and other dots", "rq.", setRest("quarter", 0), "rq"],
  ["a rest of that length stays", "rq.", setRest("quarter", 1), null],
])("rests: %s", (_, before, command, after) =>
  expect(edited(before, cursor(0), command)?.model ?? null).toStrictEqual(after && song(after)),
);

test.each<[string, string, Selection, EditCommand, string | null, number]>([
  ["before the cursor, as long as its beat", "q e", cursor(1), insertBeat(), "q re e", 1],
  ["of a given length", "q e", cursor(0), insertBeat("half"), "rh q e", 0],
  ["behind the cursor, which follows", "q e", cursor(0), insertBeatAfter(), "q rq e", 1],
  ["at the end", "q e", cursor(1), insertBeatAfter("half"), "q e rh", 2],
])("a rest is inserted: %s", (_, before, selection, command, after, beatIndex) => {
  const result = edited(before, selection, command);
  expect(result?.model).toStrictEqual(after && song(after));
  expect(result?.selection.focus).toEqual(at(0, beatIndex));
});

test("a rest is inserted: a voice without beats gets a quarter", () => {
  const emptyVoice: Selection = { anchor: at(0, 0, 0, 1), focus: at(0, 0, 0, 1) };
  expect(edited("w /", emptyVoice, insertBeat())?.model).toStrictEqual(song("w / rq"));
  expect(edited("w", emptyVoice, insertBeat())).toBeNull();
});

test.each<[string, string, Selection, string | null, ReturnType<typeof at>]>([
  ["some of a bar", "w | q e h s", { anchor: at(1, 2), focus: at(1, 3) }, "w | q e", at(1, 1)],
  ["the first", "q e h", cursor(0), "e h", at(0, 0)],
  ["a whole bar leaves a rest as long as its first beat", "3(e. e) q", range(0, 2), "3(re.)", at(0, 0)],
  ["a lone rest stays", "rw", cursor(0), null, at(0, 0)],
  ["across bars", "q h | w | rw | e q h", { anchor: at(3, 1), focus: at(0, 1) }, "q | rw | rw | h", at(0, 0)],
])("beats are deleted: %s", (_, before, selection, after, focus) => {
  const result = edited(before, selection, deleteBeat());
  expect(result?.model ?? null).toStrictEqual(after && song(after));
  if (result) expect(result.selection).toEqual({ anchor: focus, focus });
});
