import type { StemDirection } from "@quavrelle/model";
import { song } from "@quavrelle/model/testing";
import { glyphAdvance } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawnGlyphs } from "../testing.ts";
import type { StaffBeat } from "../types/measured.ts";
import { alignStaffPrefixes, applyDisplacements, packColumns } from "./head-columns.ts";
import { emptyStaffBeat } from "./staff-beats.ts";

test.each<[string, StemDirection, number[], number[]]>([
  ["thirds stay", "up", [4, 6, 8], []],
  ["the upper note of a second moves when the stem points up", "up", [5, 4], [4]],
  ["the lower one when it points down", "down", [4, 5], [5]],
  ["the middle of three neighbours", "down", [4, 5, 6], [5]],
  ["every second one of four", "up", [4, 5, 6, 7], [6, 4]],
  ["one of two on the same line", "up", [4, 4], [4]],
  ["both others of three that touch each other", "down", [4, 4, 5], [4, 5]],
])("of heads a second apart, %s", (_, direction, steps, moved) => {
  const heads = steps.map((step) => ({
    steps: step,
    glyph: "noteheadBlack" as const,
    column: 0,
    string: undefined,
  }));
  const [beat] = applyDisplacements([{ ...emptyStaffBeat(0, 0, false), heads }], () => direction);
  const displaced = beat!.heads.filter((head) => head.column > 0).map((head) => head.steps);
  expect(displaced.toSorted()).toEqual(moved.toSorted());
  const places = beat!.heads.map(({ column, steps: step }) => `${column}:${step}`);
  expect(new Set(places).size).toBe(places.length);
  expect(beat!.direction).toBe(direction);
});

const sharp = glyphAdvance("accidentalSharp") + 0.2;
const natural = glyphAdvance("accidentalNatural") + 0.2;

test("accidentals share a column where their ink allows, and touch no other", () => {
  const { items, width } = packColumns([
    { glyph: "accidentalNatural", steps: 3 },
    { glyph: "accidentalSharp", steps: 1 },
    { glyph: "accidentalSharp", steps: 8 },
  ]);
  expect(items.map(({ offset }) => offset)).toEqual([sharp + natural, sharp, sharp]);
  expect(width).toBeCloseTo(sharp + natural);
});

const played = (voiceIndex: number, steps: number, fields: Partial<StaffBeat> = {}): StaffBeat => {
  const { items, width } = packColumns([{ glyph: "accidentalSharp", steps }]);
  return {
    ...emptyStaffBeat(voiceIndex, 0, false),
    heads: [{ steps, glyph: "noteheadBlack", column: 0, string: undefined }],
    accidentals: items,
    accidentalWidth: width,
    ...fields,
  };
};

test.each([
  ["the upper one nearest", 5, [sharp, 2 * sharp]],
  ["on one line in the order of their heads", 3, [2 * sharp, sharp]],
])("the voices of a column share the columns before their heads, %s", (_, steps, offsets) => {
  const [upper, lower] = alignStaffPrefixes([played(0, 3), played(1, steps)], false);
  expect([upper!.accidentals[0]!.offset, lower!.accidentals[0]!.offset]).toEqual(offsets);
  expect([upper!.accidentalWidth, lower!.accidentalWidth]).toEqual([2 * sharp, 2 * sharp]);
});

test("a ghost note's parenthesis moves the accidentals of both voices", () => {
  const ghost = played(1, 12, { ghostSteps: [12], prefixWidth: 0.5, suffixWidth: 0.5 });
  const aligned = alignStaffPrefixes([played(0, 3), ghost], false);
  expect(aligned.map((beat) => beat!.accidentals[0]!.offset)).toEqual([sharp + 0.5, sharp + 0.5]);
  expect(aligned.map((beat) => beat!.prefixWidth)).toEqual([0.5, 0.5]);
});

const half = (direction: "up" | "down", ...steps: number[]): StaffBeat => ({
  ...emptyStaffBeat(0, 0, false),
  direction,
  heads: steps.map((step) => ({ steps: step, glyph: "noteheadHalf", column: 0, string: undefined })),
  headWidth: 1,
});

test.each<[string, StaffBeat[], number[]]>([
  ["a third stay below each other", [half("up", 3), half("down", 5)], [0, 0]],
  ["one pitch share their head", [half("up", 3), half("down", 3)], [0, 0]],
  ["a second stand side by side, stem up first", [half("down", 4), half("up", 3)], [1, 0]],
  ["a second too, a dotted one last", [{ ...half("up", 3), dots: 1 }, half("down", 4)], [1, 0]],
  ["pitches that cross too, stem down first", [half("up", 5), half("down", 3)], [1, 0]],
  ["one line but two pitches too", [half("up", 3), { ...played(1, 3), headWidth: 1 }], [1.2, 2.2]],
])("voices at %s", (_, beats, prefixes) => {
  alignStaffPrefixes(beats, false).forEach((beat, index) => {
    expect(beat!.prefixWidth + beat!.accidentalWidth).toBeCloseTo(prefixes[index]!, 1);
  });
});

test.each([
  ["two heads for a whole note", "w@B4 / w@B4", "noteheadWhole", 2],
  ["one for a half note", "h@B4 rh / h@B4 rh", "noteheadHalf", 1],
] as const)("two voices with one pitch have %s", (_, bar, head, places) => {
  const xs = drawnGlyphs(song(`piano: ${bar}`), head).map(({ x }) => x);
  expect(new Set(xs).size).toBe(places);
});

test("drums that sound together stand below each other, whichever voice plays them", () => {
  const aligned = alignStaffPrefixes([half("up", 7), half("down", 1)], true);
  expect(aligned.map((beat) => beat!.prefixWidth)).toEqual([0, 0]);
});

test("accidentals on one line change places with their heads", () => {
  const isUpperFirst = (dots: number) => {
    const aligned = alignStaffPrefixes([{ ...played(0, 3), dots }, played(1, 3)], false);
    const [upper, lower] = aligned.map((beat) => beat!.accidentals[0]!.offset - beat!.prefixWidth);
    return upper! > lower!;
  };
  expect(isUpperFirst(1)).toBe(!isUpperFirst(0));
});

test("a beat beside a rest stays as it is", () => {
  const beats = [played(0, 3), emptyStaffBeat(1, 0, false)];
  expect(alignStaffPrefixes(beats, false)).toBe(beats);
});
