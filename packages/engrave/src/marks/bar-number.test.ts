import { song, withFields } from "@quavrelle/model/testing";
import { type GlyphPrimitive, glyphMetrics, placedPrimitives, type TextPrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { glyphInk } from "../draw.ts";
import { engrave } from "../engrave.ts";
import { defaultEngraveOptions } from "../options.ts";
import { drawn, measuredBars } from "../testing.ts";

const textsOf = (notation: string, fields: Readonly<Record<string, unknown>> = {}) =>
  drawn(withFields(song(notation), fields)).flatMap((item) =>
    item.kind === "text" && (item.role === "barNumber" || item.text.startsWith("x")) ? item.text : [],
  );

test("bars are numbered, all or the first of each system, unless one says otherwise", () => {
  expect(textsOf("w | w | w")).toEqual(["1", "2", "3"]);
  expect(textsOf("w | w | w", { barNumberDisplay: "firstOfSystem" })).toEqual(["1"]);
  expect(textsOf("w | +barNumberDisplay=hide w | w")).toEqual(["1", "3"]);
});

test("without a clef, the first number of a line stands beside the bracket", () => {
  const guitars = withFields(song("w | w\nguitar: w | w"), {
    "tracks[0].showStandardNotation": false,
    "tracks[1].showStandardNotation": false,
    bracketExtendMode: "groupSimilarInstruments",
    systemBreaks: [1],
  });
  const second = engrave(guitars, defaultEngraveOptions({ width: 400 })).document.systems[1]!;
  const primitives = placedPrimitives(second.segments);
  const hook = primitives.find(
    (item) => item.kind === "glyph" && item.glyph === "bracketTop",
  ) as GlyphPrimitive;
  const number = primitives.find(({ role }) => role === "barNumber") as TextPrimitive;
  expect(number.x).toBeGreaterThan(glyphInk(hook).right);
});

test("a passage says how often it is played when that is more than twice", () => {
  const hidden = { barNumberDisplay: "hide" };
  expect(textsOf("piano: : w : | : w :3", hidden)).toEqual(["x3"]);
  const [twice, thrice] = measuredBars(withFields(song("piano: : w : | : w :3"), hidden), "standard");
  expect([twice!.verticalExtent.above[1], thrice!.verticalExtent.above[1]]).toEqual([0, 1.7]);
});

test.each([
  ["the staff", {}],
  ["a key signature", { "masterBars[0].keySignature": { accidentals: 3, mode: "major" } }],
])("bar numbers and repeat counts stand clear of %s", (_, fields) => {
  const primitives = drawn(withFields(song("piano: : w@C4 | w@C4 :4"), fields));
  const numbers = primitives.flatMap((item) =>
    item.kind === "text" && /^(x4|\d)$/.test(item.text) ? item : [],
  );
  const tops = primitives.flatMap((item) => {
    if (item.kind === "glyph" && item.glyph === "accidentalSharp")
      return item.y + glyphMetrics(item.glyph).bbox.y0;
    return item.kind === "line" && item.role === "staffLine" ? item.y : [];
  });
  expect(numbers.map(({ text }) => text).sort()).toEqual(["1", "2", "x4"]);
  for (const { y, size } of numbers) expect(y + size / 2).toBeLessThan(Math.min(...tops) - 0.4);
});
