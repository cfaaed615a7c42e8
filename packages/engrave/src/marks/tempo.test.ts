/*
 * Checks gradual tempo changes at two stages: the map from bar index to ramp pieces, built from
 * bars in shorthand, and the dashes in a drawn song.
 */
import type { MasterBarModel, TempoChange } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { tempoRampsOf } from "../marks/tempo.ts";
import { drawn } from "../testing.ts";

/** "0.5>90" is a change in the middle of the bar from which the tempo glides to the next, "0:120" a sudden one. */
const bars = (...texts: readonly string[]): MasterBarModel[] =>
  texts.map((text) => ({
    tempoChanges: text
      .split(" ")
      .filter(Boolean)
      .map((change): TempoChange => {
        // Either sign splits the text, so "0.5>90" gives 0.5 and 90; only ">" adds isLinear.
        const [position, bpm] = change.split(/[:>]/).map(Number);
        return { position: position!, bpm: bpm!, ...(change.includes(">") && { isLinear: true }) };
      }),
  }));

test("a gradual change of tempo runs through all bars up to the next one", () => {
  // The ramp ends at the very start of bar 3, where its piece would have no length, so that bar
  // has no entry. The piece in bar 2 carries an undefined word and markIndex, which toEqual
  // ignores.
  expect([...tempoRampsOf(bars("0:100", "0:100 0.5>120", "", "0:90"))]).toEqual([
    [1, [{ from: 0.5, to: 1, continues: true, word: "rit.", markIndex: 1 }]],
    [2, [{ from: 0, to: 1, continues: true }]],
  ]);
});

test("one bar can hold the end of one ramp and the start of the next", () => {
  expect(tempoRampsOf(bars("0>100", "0.5>140", "0.25:80")).get(1)).toMatchObject([
    { from: 0, to: 0.5, continues: false },
    { from: 0.5, to: 1, word: "rit." },
  ]);
});

test.each([
  ["no change follows", bars("0>100", "")],
  ["the tempo stays", bars("0>100", "0.5:100")],
])("nothing is drawn when %s", (_, masterBars) => expect(tempoRampsOf(masterBars).size).toBe(0));

test("the dashes of a gradual change run on over bar lines", () => {
  const masterBars = bars("0:120 0.5>100", "", "0:60");
  const dashes = drawn({ ...song("w | w | w"), masterBars }).flatMap((item) =>
    item.kind === "line" && item.role === "main" && item.y === item.y2 ? [item] : [],
  );
  // From the end of each dash to the start of the next, so a break at a bar line shows up as one
  // large gap.
  const gaps = dashes.slice(1).map(({ x }, index) => x - dashes[index]!.x2);
  expect(dashes.length).toBeGreaterThan(10);
  expect(Math.max(...gaps)).toBeLessThan(1);
});
