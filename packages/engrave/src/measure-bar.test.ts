import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { measuredBars } from "./testing.ts";

const hiddenRests = (columns: ReturnType<typeof measuredBars>[number]["columns"]) =>
  columns.flatMap(({ cells }) => cells.map((cell) => cell.uselessRest));

test("rests that only fill a voice can be left out of standard notation", () => {
  const model = withFields(song("h h / rw"), { hideUselessRests: true });
  expect(hiddenRests(measuredBars(model, "standard")[0]!.columns)).toEqual([false, true, false]);
  expect(hiddenRests(measuredBars(model, "tab")[0]!.columns)).toEqual([false, false, false]);
});

test("a simile mark stands in place of rests", () => {
  const [, repeated] = measuredBars(song("q q h | +simileMark=simple rw"), "tab");
  expect(hiddenRests(repeated!.columns)).toEqual([true]);
});

test("rhythm slashes follow the first voice, and leave the metre to the track's other staves", () => {
  const slashes = (fields: object) =>
    measuredBars(withFields(song("rh h / rw"), { "tracks[0].showSlash": true, ...fields }), "slash")[0]!;
  const beside = slashes({});
  expect(hiddenRests(beside.columns)).toEqual([false, true, false]);
  expect(beside.timeSignature).toBeNull();
  const alone = slashes({ "tracks[0].showStandardNotation": false, "tracks[0].showTablature": false });
  expect(alone.timeSignature).not.toBeNull();
});
