import type { StemDirection } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { drawnGlyphs } from "../testing.ts";
import type { BeamGroup, StemPlan } from "../types/measured.ts";
import { buildBeamGroups } from "./beams.ts";
import { emitGraceStem, emitStems, visibleVoices } from "./emit-stems.ts";
import { resolveBeamLine } from "./stems.ts";

const SPACING = 10;

const group = (
  beamCounts: readonly number[],
  secondaryBreaks: readonly number[] = [],
  direction: StemDirection = "down",
): BeamGroup => ({
  voiceIndex: 0,
  direction,
  beats: beamCounts.map((beamCount, beatIndex) => ({ voiceIndex: 0, beatIndex, tick: 0, beamCount })),
  secondaryBreaks,
});

/** One px per staff space, a beat every 10. */
const emit = (beams: BeamGroup, plan: StemPlan | null = null) =>
  emitStems({
    beams: [beams],
    plan,
    placeOf: (_, beatIndex) => ({ stem: beatIndex * SPACING }),
    dotsOf: undefined,
    staffTop: 0,
    staffBottom: 4,
    metrics: DEFAULT_ENGRAVE_METRICS,
    pxPerSpace: 1,
  });

/** Each beam level's pieces, outermost first: "0-30, 0-10 20-30". */
function beamsOf(beams: BeamGroup): string {
  const levels = new Map<number, string[]>();
  for (const primitive of emit(beams)) {
    if (primitive.kind !== "path") continue;
    const [start, end] = primitive.points;
    levels.set(start!.y, [...(levels.get(start!.y) ?? []), `${start!.x}-${end!.x}`]);
  }
  return [...levels.values()].map((pieces) => pieces.join(" ")).join(", ");
}

const dotted: BeamGroup = {
  ...group([1, 2, 1]),
  beats: [0, 720, 960].map((tick, beatIndex) => ({
    voiceIndex: 0,
    beatIndex,
    tick,
    beamCount: beatIndex === 1 ? 2 : 1,
  })),
};

const metre = {
  timeSignature: { numerator: 4, denominator: 4 },
  beamingRule: undefined,
  pickupTicks: undefined,
};
const [triplet] = buildBeamGroups(song("3(e. s e) q h").tracks[0]!.bars[0]!, metre, undefined);

test.each<[string, BeamGroup, string]>([
  ["four eighths", group([1, 1, 1, 1]), "0-30"],
  ["sixteenths among eighths", group([2, 2, 1]), "0-20, 0-10"],
  ["a lone sixteenth points to the next beat", group([2, 1, 1]), "0-20, 0-1"],
  ["the last one back", group([1, 1, 2]), "0-20, 19-20"],
  ["a sixteenth after a dotted eighth belongs to it", dotted, "0-20, 9-10"],
  ["in a triplet, too", triplet!, "0-20, 9-10"],
  ["a break of the inner beam is a clear gap", group([2, 2, 2, 2], [1]), "0-30, 0-10 20-30"],
  ["a break splits the innermost beam alone", group([3, 3, 3], [1]), "0-20, 0-20, 0-10 19-20"],
  ["lone sixteenths turn away from a break", group([1, 2, 2, 1], [1]), "0-30, 9-10 20-21"],
  ["a quarter joined by hand", group([0, 1]), "9-10"],
])("beams: %s", (_, beams, pieces) => expect(beamsOf(beams)).toBe(pieces));

test.each<[number, StemDirection, string | undefined]>([
  [0, "up", undefined],
  [1, "up", "flag8thUp"],
  [4, "down", "flag64thDown"],
  [5, "down", undefined],
])("a single beat with %i beams, stem %s", (beamCount, direction, flag) => {
  const [stem, glyph] = emit(group([beamCount], [], direction));
  const tip = direction === "up" ? -3.5 : 7.5;
  expect(stem).toMatchObject({ kind: "line", y: direction === "up" ? 0 : 4, y2: tip });
  expect(glyph && { ...glyph }).toEqual(
    flag && { kind: "glyph", role: "main", glyph: flag, x: 0, y: tip, size: 1 },
  );
});

test("stems begin at their heads and end on the sloping beam", () => {
  const plan: StemPlan = {
    tips: [-2],
    extents: [-3],
    candidates: [[-2, -1]],
    feet: new Map([
      ["0:0", 1.5],
      ["0:1", 2.5],
    ]),
  };
  const stems = emit(group([1, 1], [], "up"), plan).filter((primitive) => primitive.kind === "line");
  expect(stems.map(({ y, y2 }) => [y, y2])).toEqual([
    [1.5, -2],
    [2.5, -1],
  ]);
});

test.each<[string, StemDirection, number[], [number, number]]>([
  ["follows the notes", "up", [0, 0.5], [0, 0.5]],
  ["is no steeper than allowed", "up", [0, 3], [0, 1]],
  ["is no steeper than allowed, below", "down", [0, 3], [2, 3]],
  ["clears the notes between", "up", [0, -2, 0], [-2, -2]],
  ["clears a note that stands out only from the slope", "up", [0, 0.1, 0.1, 3], [-17 / 30, 13 / 30]],
])("a beam %s", (_, direction, tips, [y1, y2]) => {
  const line = resolveBeamLine(
    direction,
    tips.map((__, index) => index * SPACING),
    tips,
    1,
  );
  expect(line?.y1).toBeCloseTo(y1);
  expect(line?.y2).toBeCloseTo(y2);
});

test.each([
  ["tab", 2],
  ["slash", 1],
  ["standard", 4],
] as const)("a %s staff shows the rhythm of %i voices", (kind, count) => {
  const voices = [0, 1, 2, 3].map((voiceIndex) => ({ voiceIndex }));
  expect(visibleVoices(voices, kind)).toHaveLength(count);
});

test("a grace note's stem passes all its heads", () => {
  const request = {
    x: 5,
    duration: "sixteenth",
    isCrossed: false,
    staffTop: 0,
    staffBottom: 4,
    metrics: DEFAULT_ENGRAVE_METRICS,
    pxPerSpace: 1,
  } as const;
  expect(emitGraceStem({ ...request, direction: "up", heads: { foot: 3, far: 1 } })).toMatchObject([
    { kind: "line", y: 3, y2: -2.5 },
    { kind: "glyph", glyph: "flag16thUp", x: 5, y: -2.5 },
  ]);
  expect(emitGraceStem({ ...request, direction: "down", heads: undefined })[0]).toMatchObject({
    y: 4,
    y2: 7.5,
  });
});

test("on tablature no flag is printed on the beam of another voice", () => {
  const model = withFields(song("3(e@1:3 e e) e e q. e / e@5:3 q e h"), {
    "tracks[0].showStandardNotation": false,
  });
  expect(drawnGlyphs(model, "flag8thDown")).toHaveLength(1);
});
