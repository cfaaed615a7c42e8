import type { Chord } from "@quavrelle/model";
import { expect, test } from "vitest";
import { chordDiagramSize, emitChordDiagram } from "../marks/chord-diagram.ts";
import { DEFAULT_ENGRAVE_METRICS } from "../metrics.ts";
import { widthOf } from "../testing.ts";

const metrics = DEFAULT_ENGRAVE_METRICS;
const emit = (chord: Chord) => emitChordDiagram({ chord, x: 0, y: 0, metrics, pxPerSpace: 1 });

test.each<[string, Chord, number, number]>([
  ["nothing but its padding", { name: "" }, 1, 0],
  ["a name", { name: "Am" }, widthOf("Am") + 1, 1.8],
  [
    "a diagram that plays no string",
    { name: "Am", strings: [-1, -1, -1, -1, -1, -1] },
    widthOf("Am") + 1,
    1.8,
  ],
  ["a diagram", { name: "C", strings: [0, 1, 0, 2, 3, -1] }, 6.5, 10.5],
  ["a diagram further up the neck", { name: "D", strings: [5, 7, 7, 7, 5, -1], firstFret: 5 }, 7.8, 10.5],
  [
    "a hidden diagram",
    { name: "C", strings: [0, 1, 0, 2, 3, -1], showDiagram: false },
    widthOf("C") + 1,
    1.8,
  ],
])("the box of a chord with %s", (_, chord, width, height) => {
  const size = chordDiagramSize(chord, metrics);
  expect(size.width).toBeCloseTo(width);
  expect(size.height).toBeCloseTo(height);
});

test("the lowest string stands left, open and muted strings are marked above it", () => {
  const items = emit({ name: "", strings: [0, 1, 0, 2, 3, -1] });
  const at = (name: string) =>
    items.flatMap((item) => (item.kind === "glyph" && item.glyph === name ? [item.x] : []));
  expect(at("fretboardX")).toEqual([0.5]);
  expect(at("fretboardO")).toEqual([6, expect.closeTo(3.8)]);
  expect(at("fretboardFilledCircle")).toHaveLength(3);
});

test("fret 7 of a diagram from fret 5 lies in the third row, with a 5 beside the first", () => {
  const items = emit({ name: "", strings: [-1, 7, -1, -1, -1, -1], firstFret: 5 });
  const gridTop = 1.8 + 0.2;
  const dot = items.find((item) => item.kind === "glyph" && item.glyph === "fretboardFilledCircle");
  const number = items.find((item) => item.kind === "text" && item.text === "5");
  expect(dot?.kind === "glyph" && dot.y).toBeCloseTo(gridTop + 2.5 * 1.3);
  expect(number).toMatchObject({ anchor: "end", y: gridTop + 0.5 * 1.3 });
});

test("a barre joins the strings at its fret; frets beyond the diagram get no dot", () => {
  const barre = emit({ name: "", strings: [1, 1, 2, 3, 3, 1], barreFrets: [1, 2] }).filter(
    (item) => item.kind === "rect",
  );
  expect(barre).toMatchObject([{ height: 0.33 }, { x: 0.5, width: 5 * 1.1 }]);
  const far = emit({ name: "", strings: [12, -1, -1, -1, -1, -1] });
  expect(far.some((item) => item.kind === "glyph" && item.glyph === "fretboardFilledCircle")).toBe(false);
});

test.each([
  ["over the strings that it can hold", [3, 3, 3, 2, 3, -1], 3, 2],
  ["past a string that is not played", [2, 2, -1, 2, 0, -1], 2, 3],
  ["not past an open string", [0, 3, 0, 0, 3, 3], 3, 1],
])("a barre stands %s", (_, strings, fret, width) => {
  const bars = emit({ name: "", strings, barreFrets: [fret] }).filter((item) => item.kind === "rect");
  expect(bars.slice(1)).toMatchObject([{ width: expect.closeTo(width * 1.1) }]);
});
