import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { sequenceDocument } from "./build-document.ts";
import { createLoopTimes } from "./loop.ts";
import { songPerformance } from "./song-performance.ts";

const endings = { "masterBars[2].alternateEndings": [1], "masterBars[3].alternateEndings": [2] };
const coda = {
  "masterBars[1].directions": ["daCoda"],
  "masterBars[2].directions": ["daCapoAlCoda"],
  "masterBars[3].directions": ["coda"],
};
const HALVES = "h h | h h | h h | h h";

test.each<[string, string, Record<string, unknown>, [number, number], [number, number], string]>([
  ["out of a repeat", "|: h h | h h | h h : | h h", {}, [2, 0], [3, 1], "3 3 4 4"],
  ["with the repeats in it", "h h |: h h | h h : | h h", {}, [0, 0], [2, 1], "1 1 2 2 3 3 2 2 3 3"],
  ["up to the middle of a repeat", "h h |: h h | h h : | h h", {}, [0, 0], [2, 0], "1 1 2 2 3"],
  ["from the middle of a repeat on", "|: h h | h h | h h : | h h", {}, [0, 1], [3, 1], "1 2 2 3 3 4 4"],
  ["into the first ending", "|: h h | h h | h h : | h h", endings, [1, 0], [2, 1], "2 2 3 3"],
  ["into the second ending", "|: h h | h h | h h : | h h", endings, [1, 0], [3, 1], "2 2 4 4"],
  ["of both endings", "|: h h | h h | h h : | h h", endings, [2, 0], [3, 1], "3 3 1 1 2 2 4 4"],
  ["into a coda", HALVES, coda, [1, 0], [3, 1], "2 2 4 4"],
  ["of a whole song with a coda", HALVES, coda, [0, 0], [3, 1], "1 1 2 2 3 3 1 1 2 2 4 4"],
])("a loop %s plays what is selected", (_, text, fields, start, end, beats) => {
  const model = withFields(song(text), fields);
  const loop = createLoopTimes(model, songPerformance(model))({ start: at(...start), end: at(...end) })!;
  const played = sequenceDocument(model).markers.filter((it) => it.at >= loop.start && it.at < loop.end);
  expect(played.map(({ bar }) => bar + 1).join(" ")).toBe(beats);
});
