/*
 * Checks the way from display lists to painter calls without a canvas, and the glyph table by its
 * numbers. Small systems of one rectangle each go through paintDocument into a painter that only
 * writes down its calls, which shows the systems chosen and the frames opened for them. Other
 * tests cover moved segments, theme keys, and whether glyph boxes agree with their outlines.
 */
import { expect, test } from "vitest";
import { GLYPH_TABLE } from "./glyph-table.ts";
import {
  DEFAULT_PAINT_THEME,
  type EngravedSystem,
  type GlyphName,
  glyphMetrics,
  glyphOutline,
  inPlace,
  type Primitive,
  placedPrimitives,
  themeKey,
} from "./index.ts";
import { paintDocument } from "./paint-document.ts";
import type { Painter } from "./painter.ts";

const rect = (x: number): Primitive => ({
  kind: "rect",
  role: "main",
  x,
  y: 0,
  width: 1,
  height: 1,
  filled: true,
  thickness: 0,
});

test("a segment is drawn where it was moved", () => {
  const segments = [inPlace([rect(0)]), { primitives: [rect(1)], x: 10, y: 5 }];
  expect(placedPrimitives(segments)).toEqual([rect(0), { ...rect(11), y: 5 }]);
});

/**
 * The origin lies 10 below the top, so that a mix-up of y and originY shows. The two systems used
 * below span 0 to 100 and 120 to 220, with origins at 10 and 130 and a gap between them.
 */
const system = (y: number, index: number): EngravedSystem => ({
  y,
  height: 100,
  originY: y + 10,
  firstBar: index,
  lastBar: index,
  staves: [],
  segments: [inPlace([rect(index)])],
});

test.each([
  ["touches the first system's last row", 99, 5, ["begin 99-10 +10", "rect 0", "end"]],
  ["lies between two systems", 105, 5, ["begin 105-0 +0", "end"]],
  ["ends where the second system begins", 50, 70, ["begin 50-10 +10", "rect 0", "end"]],
  ["meets both", 0, 300, ["begin 0-10 +10", "rect 0", "end", "begin 0-130 +130", "rect 1", "end"]],
])("a clip that %s", (_, y, height, expected) => {
  const calls: string[] = [];
  const painter = {
    // The y here is the test's clip top, so the second number is how far the clip was moved up
    // into the frame. It must equal the shift after the plus sign, or the clip would cut the wrong
    // part.
    begin: (clip, transform) => calls.push(`begin ${y}-${y - clip.y} +${transform.y}`),
    end: () => calls.push("end"),
    rect: (x) => calls.push(`rect ${x}`),
  } as Partial<Painter> as Painter;
  const document = {
    documentSize: { width: 10, height: 220 },
    systems: [system(0, 0), system(120, 1)],
    pages: [],
    palette: [],
  };
  const target = { clip: { x: 0, y, width: 10, height }, transform: { x: 0, y: 0, scale: 1 } };
  paintDocument(document, painter, target, DEFAULT_PAINT_THEME);
  expect(calls).toEqual(expected);
});

test("themes that list the same colours in another order have one key", () => {
  const reversed = Object.fromEntries(Object.entries(DEFAULT_PAINT_THEME.colors).reverse());
  const theme = { ...DEFAULT_PAINT_THEME, colors: reversed as typeof DEFAULT_PAINT_THEME.colors };
  expect(themeKey(theme)).toBe(themeKey(DEFAULT_PAINT_THEME));
  // The weight must count in the key too, not just the colours.
  expect(themeKey({ ...theme, textWeight: 700 })).not.toBe(themeKey(theme));
});

// Each row gives the advance, then left, top, right and bottom. Negative tops lie above the
// origin. Ink may pass the advance, as for the parenthesis: 0.436 against 0.292.
test.each<[GlyphName, number, number[]]>([
  ["restWhole", 1.132, [0, -0.036, 1.128, 0.54]],
  ["gClef", 2.684, [0, -4.392, 2.684, 2.632]],
  ["timeSig4", 1.88, [0.08, -1.004, 1.8, 1]],
  ["noteheadParenthesisLeft", 0.292, [0, -0.724, 0.436, 0.724]],
])("%s is measured in staff spaces with y down", (name, advance, box) => {
  const { bbox } = glyphMetrics(name);
  expect([glyphMetrics(name).advance, bbox.x0, bbox.y0, bbox.x1, bbox.y1]).toEqual([advance, ...box]);
});

test("every outline fills its ink box", () => {
  const isFilled = (name: string) => {
    const { d, bbox } = glyphOutline(name)!;
    // Takes the last two numbers of each command as its end point: "C1 2 3 4 5 6" gives (5, 6).
    // Commands with fewer than two numbers, such as Z, give no point. Control points are ignored
    // because a curve need not reach them.
    const ends = [...d.matchAll(/[A-Z][^A-Z]*/g)].flatMap(([command]) => {
      const [x, y] = (command.match(/-?\d*\.?\d+/g) ?? []).map(Number).slice(-2);
      return x === undefined || y === undefined ? [] : [{ x, y }];
    });
    const [xs, ys] = [ends.map(({ x }) => x), ends.map(({ y }) => y)];
    const reach = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
    return [bbox.x0, bbox.y0, bbox.x1, bbox.y1].every((edge, side) => Math.abs(edge - reach[side]!) < 0.1);
  };
  // Filtering for the failures makes the test report the names of the glyphs that don't fit.
  expect(Object.keys(GLYPH_TABLE).filter((name) => !isFilled(name))).toEqual([]);
});
