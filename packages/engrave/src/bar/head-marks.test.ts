import { song } from "@quavrelle/model/testing";
import { expect, test } from "vitest";
import { drawnGlyphs } from "../testing.ts";

/** Where an accent stands, from its voice's head outwards along the stem. */
const accentOf = (notation: string) => {
  const model = song(notation);
  const [accent] = drawnGlyphs(model, "articAccentAbove", "articAccentBelow");
  return { accent: accent!, heads: drawnGlyphs(model, "noteheadBlack", "noteheadHalf") };
};

test.each([
  ["below its head, where the other voice leaves room", "h@1:3+accent=normal h / q@5:3 q h", 0.5, 2.5],
  ["over its stem, where the other voice is close", "h@1:3+accent=normal h / q@2:3 q h", -4.5, -3.5],
  ["over its stem, where the other voice rests", "h@2:3+accent=normal h / rq q@5:3 h", -4.5, -3],
  ["over its beam, too", "e@1:3+accent=normal e@1:3 q h / q@2:3 q h", -5, -3.5],
  ["over its beam on drums, where there is room, too", "drums: e@3 e@3+accent=normal q h / h@1 h", -6, -3.5],
  ["clear of a beam that rises behind it", "e@2:3+accent=normal e@1:8 q@2:3 h / rq q@5:3 h", -4, -2.8],
])("an accent of the upper voice stands %s", (_, notation, least, most) => {
  const { accent, heads } = accentOf(notation);
  const distance = accent.y - Math.min(...heads.map(({ y }) => y));
  expect(distance).toBeGreaterThan(least);
  expect(distance).toBeLessThan(most);
});

test("the accent of a lower voice gives way downwards", () => {
  const { accent, heads } = accentOf("h@1:3 h / q@2:3+accent=normal q@2:3 h");
  expect(accent.y).toBeGreaterThan(Math.max(...heads.map(({ y }) => y)) + 3);
});

test("a cymbal of the lower voice has its accent above it, not on the bass drum", () => {
  const model = song("drums: q@1 q h / q@14+accent=normal q@3 h");
  const marks = drawnGlyphs(model, "articAccentAbove", "noteheadXBlack").toSorted((a, b) => a.y - b.y);
  expect(marks.map(({ glyph }) => glyph)).toEqual(["articAccentAbove", "noteheadXBlack"]);
});
