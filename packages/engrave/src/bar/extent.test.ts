import { expect, test } from "vitest";
import { headBendTops } from "../bends/measure-bends.ts";
import { DEFAULT_ENGRAVE_METRICS as metrics } from "../metrics.ts";
import { emptyStaffBeat } from "../pitch/staff-beats.ts";
import type { BendGraph } from "../types/bends.ts";
import type { BarLink, StaffBeat, StemPlan } from "../types/measured.ts";
import { measureStaffReach } from "./extent.ts";

const NO_STEMS: StemPlan = { tips: [], extents: [], candidates: [], feet: new Map() };

/** A beat with one head of string 1 on the top line, 0.5 of which lies above it. */
const beat = (fields: Partial<StaffBeat>): StaffBeat => ({
  ...emptyStaffBeat(0, 0, false),
  heads: [{ steps: 0, glyph: "noteheadBlack", column: 0, string: 1 }],
  ...fields,
});

const bend: BendGraph = {
  kind: "bend",
  voiceIndex: 0,
  beatIndex: 0,
  graceIndex: undefined,
  string: 1,
  points: [
    { offset: 0, value: 0 },
    { offset: 60, value: 4 },
  ],
  rise: false,
  topString: 1,
};

const reach = (
  fields: Partial<StaffBeat>,
  bends: readonly BendGraph[] = [],
  links: readonly BarLink[] = [],
) => {
  const beats = [beat(fields)];
  return measureStaffReach(beats, [], NO_STEMS, 5, headBendTops(bends, beats, metrics), links, metrics);
};

test.each<[string, Partial<StaffBeat>, number]>([
  ["a head", {}, 0.5],
  ["a sharp", { accidentals: [{ glyph: "accidentalSharp", steps: 0, offset: 1.2 }] }, 1.4],
  ["an accent on the side of the head", { articulations: ["accent"] }, 0.5 + 0.2 + 0.976],
  ["an accent under a stem that points up", { articulations: ["accent"], direction: "up" }, 0.5],
  ["the stem of a grace note", { isGrace: true, direction: "up" }, 3.5 * 0.75],
  [
    "a whammy's small head, and the arc to it",
    { whammyHeads: [{ string: 1, at: "end", steps: -1, accidental: null }] },
    0.5 + 0.5 * 0.75 + 1.2,
  ],
])("%s reaches above the staff", (_, fields, above) => {
  expect(reach(fields).above).toBeCloseTo(above, 1);
});

test("a bend reaches as far above its note as it does above a fret", () => {
  expect(reach({}, [bend]).above).toBeCloseTo(0.5 + 4 * 0.6 + 0.3 + 1.2);
  expect(reach({}, [{ ...bend, string: 2 }]).above).toBeCloseTo(0.5);
});

const anchor = { beat: 0, fret: 5, graceIndex: undefined };
const link: BarLink = {
  kind: "hammerPull",
  variant: "",
  voiceIndex: 0,
  string: 1,
  from: anchor,
  to: undefined,
  side: undefined,
};

test("an arc reaches above its notes, and its label above the arc", () => {
  const tie = reach({}, [], [{ ...link, kind: "tie", from: undefined, to: anchor }]).above;
  expect(tie).toBeCloseTo(0.5 + 0.75 * (1.2 + 0.264));
  expect(reach({}, [], [link]).above).toBeCloseTo(tie + 0.2 + 1.2);
  expect(reach({ direction: "up" }, [], [link]).above).toBeCloseTo(0.5);
});

test("nothing reaches below the staff from its top line", () => expect(reach({}).below).toBe(0));
