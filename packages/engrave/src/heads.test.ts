import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { hasDisplacedHead, headOffset, stemX, widestHead } from "./heads.ts";
import type { NoteHead } from "./types/measured.ts";

const head = (steps: number, glyph: NoteHead["glyph"], isDisplaced: boolean): NoteHead => ({
  steps,
  glyph,
  column: isDisplaced ? 1 : 0,
  string: undefined,
});

test.each<[string, StemDirection, NoteHead[], ("left" | "right")[]]>([
  [
    "a harmonic over its note",
    "up",
    [head(8, "noteheadBlack", false), head(1, "noteheadDiamondBlackWide", false)],
    ["left", "left"],
  ],
  ["a second", "up", [head(5, "noteheadBlack", false), head(4, "noteheadBlack", true)], ["left", "right"]],
  ["a second", "down", [head(4, "noteheadBlack", false), head(5, "noteheadBlack", true)], ["right", "left"]],
  [
    "a third",
    "down",
    [head(4, "noteheadBlack", false), head(6, "noteheadXBlack", false)],
    ["right", "right"],
  ],
])("every head of %s touches a stem that points %s", (_, direction, heads, sides) => {
  const stem = stemX({ heads, prefixWidth: 0, accidentalWidth: 0 }, 0, direction, 1);
  heads.forEach((each, index) => {
    const left = headOffset(each, direction, widestHead(heads), hasDisplacedHead(heads));
    const touching = sides[index] === "left" ? left + glyphAdvance(each.glyph) : left;
    expect(touching).toBeCloseTo(stem);
  });
});
