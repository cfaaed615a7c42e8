import type { StemDirection, StepRange } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { emptyStaffBeat } from "../pitch/staff-beats.ts";
import { measuredBars } from "../testing.ts";
import type { BeamGroup, StaffBeat, StemSource } from "../types/measured.ts";
import { buildStemPlan, groupStemAuto, resolveStemDirection } from "./stems.ts";

const source = (ranges: readonly StepRange[], forcedDirection?: StemDirection): StemSource => ({
  middleSteps: 4,
  rangeOf: (_, beatIndex) => ranges[beatIndex],
  forcedDirection,
});
const steps = (min: number, max = min): StepRange => ({ min, max });

test.each<[string, string, StemSource | undefined, StemDirection]>([
  ["on tablature", "e+beamDirection=up e", undefined, "down"],
  ["on a slash staff", "e+beamDirection=down e", source([], "up"), "up"],
  ["above the middle line", "e e", source([steps(2), steps(4)]), "down"],
  ["on the middle line", "e e", source([steps(4), steps(4)]), "down"],
  ["far below and a little above it", "e e", source([steps(3), steps(9)]), "up"],
  ["turned round", "e e+invertBeamDirection", source([steps(3), steps(9)]), "down"],
  [
    "chosen, against the file's",
    "e+computedBeamDirection=up e+beamDirection=down",
    source([steps(9)]),
    "down",
  ],
  ["as a file wants", "e+computedBeamDirection=down e", source([steps(9), steps(4)]), "down"],
  ["no more when others moved", "e+computedBeamDirection=down e", source([steps(9), steps(9)]), "up"],
  ["first voice of two", "e e / w", source([steps(0)]), "up"],
  ["first voice of two, chosen", "e e+beamDirection=down / w", source([steps(9)]), "down"],
])("stems %s", (_, notation, stemSource, direction) => {
  const { voices } = song(notation).tracks[0]!.bars[0]!;
  const auto = groupStemAuto(stemSource, 0, [0, 1]);
  expect(resolveStemDirection(voices[0]!.beats, 0, voices.length, auto)).toBe(direction);
});

const group = (direction: StemDirection, ...beamCounts: number[]): BeamGroup => ({
  voiceIndex: 0,
  direction,
  beats: beamCounts.map((beamCount, beatIndex) => ({ voiceIndex: 0, beatIndex, tick: 0, beamCount })),
  secondaryBreaks: [],
});

const staffBeat = (beatIndex: number, ...heads: number[]): StaffBeat => ({
  ...emptyStaffBeat(0, beatIndex, false),
  heads: heads.map((step) => ({
    steps: step,
    glyph: "noteheadBlack",
    column: 0,
    string: undefined,
  })),
});

const planOf = (beams: BeamGroup, ...staffBeats: StaffBeat[]) =>
  buildStemPlan([beams], staffBeats, 5, DEFAULT_ENGRAVE_METRICS);

test("a stem runs from the far head to 3.5 spaces beyond the near one, a flag's stem a little less", () => {
  const plan = planOf(group("up", 2), staffBeat(0, 2, 6));
  expect(plan.feet.get("0:0")).toBe(3);
  expect(plan.tips[0]).toBeCloseTo(1 - 3.5 + 0.088);
});

test("four beams keep as far off the heads as three do", () => {
  const tipOf = (beams: number) =>
    planOf(group("up", beams, beams), staffBeat(0, 9), staffBeat(1, 9)).tips[0]!;
  expect(tipOf(3) - tipOf(4)).toBe(0.75);
  expect(tipOf(1)).toBe(tipOf(3));
});

test("stems of notes on ledger lines reach the middle line", () => {
  expect(planOf(group("up", 0), staffBeat(0, 14)).tips).toEqual([2]);
  expect(planOf(group("down", 0), staffBeat(0, -8)).tips).toEqual([2]);
});

test("a beam's tip is its outermost stem, its extent has room for the slope", () => {
  const plan = planOf(group("down", 1, 1, 1), staffBeat(0, 0), staffBeat(1, 3), staffBeat(2, 1));
  expect(plan.candidates).toEqual([[3.5, 5, 4]]);
  expect(plan.tips).toEqual([5]);
  expect(plan.extents).toEqual([5.5]);
});

test.each([
  ["a whole note", "piano: e@C4 e e e e e e e / w@B4"],
  ["a held drum, with the stems turned down", "drums: e@24+beamDirection=down e@24 h. / h@1 h@1"],
])("a beam passes beyond the notes of another voice: %s", (_, notation) => {
  const { beams, stemPlan, staffBeats } = measuredBars(
    song(notation),
    notation.startsWith("drums") ? "percussion" : "standard",
  )[0]!;
  const { direction } = beams[0]!;
  const [other] = staffBeats.filter(({ voiceIndex }) => voiceIndex === 1);
  const outwards = direction === "up" ? -1 : 1;
  expect(outwards * (stemPlan!.tips[0]! - other!.heads[0]!.steps / 2)).toBeGreaterThanOrEqual(1.2);
});
