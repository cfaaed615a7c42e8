import type { BeamingRule } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { buildBeamGroups, defaultGroups } from "./beams.ts";

const DEFAULT = { numerator: 4, denominator: 4 };

/** The first bar's groups by their beats: "0 1|2". */
function beamed(source: string, beamingRule?: BeamingRule, pickupTicks?: number): string {
  const { masterBars, tracks } = song(source);
  const timeSignature = masterBars[0]!.timeSignature ?? DEFAULT;
  const groups = buildBeamGroups(tracks[0]!.bars[0]!, { timeSignature, beamingRule, pickupTicks }, undefined);
  return groups.map(({ beats }) => beats.map((beat) => beat.beatIndex).join(" ")).join("|");
}

const eighths = (...groups: number[]): BeamingRule => ({ duration: "eighth", groups });

test.each<[string, string, string, BeamingRule?]>([
  ["eighths in 4/4 pair up", "e e e e e e e e", "0 1|2 3|4 5|6 7"],
  ["eighths in 6/8 stand in threes", "6/8 e e e e e e", "0 1 2|3 4 5"],
  ["the odd eighth of 5/8 joins the pair before it", "5/8 e e e e e", "0 1|2 3 4"],
  ["a rest inside a group does not break its beam", "6/8 e re e e e e", "0 2|3 4 5"],
  [
    "but a 32nd rest over another voice's note begins one",
    "rt t t t rt t t t h. / e e h.",
    "1 2 3|5 6 7|8|0 1|2",
  ],
  ["an off-beat eighth joins no one", "e q e h", "0|1|2|3"],
  ["whole notes and rests have no stem", "w", ""],
  ["a beat can split from the next", "e+beamingMode=forceSplitToNext e q h", "0|1|2|3"],
  ["a beat can join the next, even a quarter", "q+beamingMode=forceMergeWithNext e h e", "0 1|2|3"],
  ["a complete triplet joins across groups", "e 3(e e e) e h", "0|1 2 3|4|5"],
  ["an incomplete triplet does not", "e. 3(e e) q h", "0|1|2|3|4"],
  ["neighbouring triplets stay apart", "3(s s s s s s) e q h", "0 1 2|3 4 5|6|7|8"],
  ["the bar's own rule", "e e e e e e e e", "0 1 2|3 4 5|6 7", eighths(3, 3, 2)],
  ["a rule for another metre is not used", "6/8 e e e e e e", "0 1 2|3 4 5", eighths(2, 2, 2, 2)],
  ["a rule in quarters is not used", "e e e e h", "0 1|2 3|4", { duration: "quarter", groups: [2, 2] }],
  ["a bar that is too full goes on in pairs", "2/4 e e e e e e e", "0 1|2 3|4 5|6"],
  ["each voice beams by itself", "e e h. / q e e h", "0 1|2|0|1 2|3"],
])("%s", (_, source, groups, rule) => expect(beamed(source, rule)).toBe(groups));

test.each([
  ["e e e", 1440, "0|1 2"],
  ["6/8 e e e e", 1920, "0|1 2 3"],
  ["s s", 960, "0 1"],
  ["2/4 e e e e e", 2400, "0 1|2 3|4"],
])("a pickup of %s is beamed as the end of a bar", (source, ticks, groups) => {
  expect(beamed(source, undefined, ticks)).toBe(groups);
});

test("inner beams break after the beats that say so, but not after the last of a group", () => {
  const split = "s+beamingMode=forceSplitOnSecondaryToNext";
  const [bar] = song(`s ${split} s ${split} q h`).tracks[0]!.bars;
  const metre = { timeSignature: DEFAULT, beamingRule: undefined, pickupTicks: undefined };
  expect(buildBeamGroups(bar!, metre, undefined)[0]!.secondaryBreaks).toEqual([1]);
});

test.each([
  [3, 4, [2, 2, 2]],
  [12, 8, [3, 3, 3, 3]],
  [5, 8, [2, 3]],
  [7, 8, [2, 2, 3]],
  [3, 8, [3]],
  [1, 16, [2]],
  [12, 16, [1.5, 1.5, 1.5, 1.5]],
  [4, 0, [2, 2, 2, 2]],
])("the default groups of %i/%i", (numerator, denominator, groups) => {
  expect(defaultGroups({ numerator, denominator })).toEqual(groups);
});

test("a monstrous time signature costs no more than a long one", () => {
  expect(defaultGroups({ numerator: 1e9, denominator: 1 }).length).toBeLessThan(100);
});
