import type { EditCommand, SustainPedal } from "@quavrelle/model";
import { at, song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { addSustainPedal, removeSustainPedal, setSustainPedals } from "./bar-marks.ts";
import { setBarNumberDisplay, setClef } from "./bars.ts";
import { edited } from "./testing/edited.ts";

test("a clef belongs to one bar of one staff, and the treble clef is not stored", () => {
  const piano = song("piano: w | w\nstaff: w | w");
  expect(edited(piano, at(1), setClef("c3"))?.model).toEqual(song("piano: w | +clef=c3 w\nstaff: w | w"));
  expect(edited(piano, at(1), setClef("c3"), setClef("g2"))?.model).toStrictEqual(piano);
  expect(edited(piano, at(1), setClef("g2"))).toBeNull();
  expect(edited(piano, at(1), setBarNumberDisplay(null))).toBeNull();
});

const down = (position: number): SustainPedal => ({ position, type: "down" });
const up = (position: number): SustainPedal => ({ position, type: "up" });

/** The pedal is down when the third of four bars begins. */
const pedalled = withFields(song("w | w | w | w"), { "tracks[0].bars[0].sustainPedals": [down(0.5)] });

test.each([
  ["marks are sorted", 2, [down(0.8), up(0.2)], [up(0.2), down(0.8)]],
  ["no second press", 2, [down(0)], null],
  ["no other types", 2, [{ position: 0, type: "half" }], null],
  ["none after the bar", 2, [up(1.5)], null],
  ["all marks removed", 0, [], undefined],
  ["none to remove", 1, [], null],
  ["the same marks", 0, [down(0.5)], null],
  ["a bar that is not there", 4, [up(0)], null],
])("pedal marks: %s", (_, barIndex, marks, stored) => {
  const result = edited(pedalled, at(0), setSustainPedals(0, barIndex, marks as SustainPedal[]));
  expect(result ? result.model.tracks[0]?.bars[barIndex]?.sustainPedals : null).toEqual(stored);
});

test.each<[string, SustainPedal[][], EditCommand, SustainPedal[][] | null]>([
  ["a press in an empty bar", [[], []], addSustainPedal(0, 0), [[down(0)], []]],
  ["its release in the next", [[down(0)], []], addSustainPedal(0, 1), [[down(0)], [up(1)]]],
  [
    "a pair before others",
    [[], [down(0), up(1)]],
    addSustainPedal(0, 0),
    [
      [down(0), up(1)],
      [down(0), up(1)],
    ],
  ],
  [
    "a change while it is down",
    [[down(0)], [up(1)]],
    addSustainPedal(0, 0),
    [[down(0), up(0.5), down(0.5)], [up(1)]],
  ],
  ["the last mark goes alone", [[down(0)], [up(1)]], removeSustainPedal(0, 1, 0), [[down(0)], []]],
  [
    "a press takes its release along",
    [[down(0)], [up(0.5), down(0.5)]],
    removeSustainPedal(0, 0, 0),
    [[], [down(0.5)]],
  ],
  [
    "a release takes its press along",
    [[down(0)], [up(0.5), down(0.5)]],
    removeSustainPedal(0, 1, 0),
    [[], [down(0.5)]],
  ],
  ["no mark to remove", [[down(0)], []], removeSustainPedal(0, 1, 0), null],
])("pedal marks come and go in pairs where others follow: %s", (_, before, command, after) => {
  const withMarks = (bars: SustainPedal[][]) =>
    withFields(
      song("w | w"),
      Object.fromEntries(
        bars.flatMap((marks, index) =>
          marks.length > 0 ? [[`tracks[0].bars[${index}].sustainPedals`, marks]] : [],
        ),
      ),
    );
  expect(edited(withMarks(before), at(0), command)?.model ?? null).toStrictEqual(after && withMarks(after));
});
