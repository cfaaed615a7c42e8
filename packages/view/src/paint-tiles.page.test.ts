import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { song } from "@quavrelle/model/testing";
import { DEFAULT_PAINT_THEME, inPlace, type PaintableDocument, type Primitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { paintDocumentTiled } from "./paint-tiles.ts";
import { TileCache } from "./tile-cache.ts";
import { createPath2D, createTileRasterizer } from "./tile-rasterizer.ts";

const WIDTH = 1200;
const HEIGHT = 700;
const RATIOS = [1, 1.1, 1.25, 1.5, 2];

const canvasFor = (ratio: number) => {
  const canvas = document.createElement("canvas");
  canvas.width = WIDTH * ratio;
  canvas.height = HEIGHT * ratio;
  return canvas.getContext("2d")!;
};

interface Settings {
  readonly cache?: TileCache<ImageBitmap>;
  readonly tileSize?: number;
}

function paint(
  score: PaintableDocument,
  ratio: number,
  scrollTop: number,
  { cache = newCache(), tileSize }: Settings = {},
) {
  const target = canvasFor(ratio);
  const report = paintDocumentTiled({
    document: score,
    view: {
      clip: { x: 0, y: scrollTop, width: WIDTH, height: HEIGHT },
      transform: { x: 0, y: -scrollTop, scale: ratio },
    },
    theme: DEFAULT_PAINT_THEME,
    cache,
    target,
    rasterizer: createTileRasterizer(),
    createPath: createPath2D,
    ...(tileSize && { tileHeight: tileSize, tileWidth: tileSize }),
  });
  return { target, report };
}

const newCache = () =>
  new TileCache<ImageBitmap>({ budgetBytes: 2 ** 26, close: (bitmap) => bitmap.close() });

/** How much ink each pixel has, row by row. */
function alphasOf(context: CanvasRenderingContext2D): Uint8Array {
  const { width, height } = context.canvas;
  const { data } = context.getImageData(0, 0, width, height);
  return Uint8Array.from({ length: width * height }, (_, pixel) => data[pixel * 4 + 3]!);
}

/** A document of one system, 600 pixels high, that starts between two pixels. */
function oneSystem(primitives: readonly Primitive[]): PaintableDocument {
  const y = 14.4;
  const segments = [inPlace(primitives)];
  return {
    documentSize: { width: WIDTH, height: 700 },
    systems: [{ y, height: 600, originY: y, firstBar: 0, lastBar: 0, staves: [], segments }],
    pages: [],
    palette: [],
  };
}

test.each(RATIOS)("at pixel ratio %d tiles join without a seam and keep lines sharp", (ratio) => {
  const role = "main";
  const score = oneSystem([
    { kind: "rect", role, x: 0, y: 0, width: 50, height: 600, filled: true, thickness: 0 },
    { kind: "rect", role, x: 0, y: 100, width: WIDTH, height: 1 / ratio, filled: true, thickness: 0 },
  ]);
  const { target } = paint(score, ratio, 3.3);
  const alphas = alphasOf(target);
  const alpha = (x: number, y: number) => alphas[y * target.canvas.width + Math.round(x)]!;
  const top = Math.round((14.4 - 3.3) * ratio);
  const column = [...Array(Math.floor(600 * ratio)).keys()].map((row) => alpha(25, top + row));
  expect(new Set(column)).toEqual(new Set([255]));

  const lineRow = top + Math.round(100 * ratio);
  const isWhole = Number.isInteger(100 * ratio);
  for (const x of [100, 1023 * ratio, 1024 * ratio, 1100 * ratio]) {
    const rows = [-1, 0, 1].map((offset) => alpha(x, lineRow + offset));
    if (isWhole) expect(rows).toEqual([0, 255, 0]);
  }
});

test.each(RATIOS)("at pixel ratio %d a score looks the same with and without tiles", (ratio) => {
  const text = Array(40).fill("e@6:3 e@5:5 q@4:7,3:7 h@2:8+vibrato=slight").join(" | ");
  const { document: score } = engrave(song(text), defaultEngraveOptions({ width: WIDTH, scale: 1.2 }));
  const [left, right] = [
    alphasOf(paint(score, ratio, 77).target),
    alphasOf(paint(score, ratio, 77, { tileSize: 5000 }).target),
  ];
  const differences = left.map((alpha, index) => Math.abs(alpha - right[index]!));
  const inked = right.filter((alpha) => alpha > 0).length;
  expect(inked).toBeGreaterThan(10_000);
  // Edges between pixels may be rounded differently, strokes and letters may not.
  expect(differences.filter((difference) => difference > 8).length / inked).toBeLessThan(0.01);
  expect(differences.reduce((a, b) => Math.max(a, b))).toBeLessThan(128);
});

test.each(RATIOS)("at pixel ratio %d all staff lines are equally strong, those on the edges too", (ratio) => {
  const heights = [0, 7.2, 14.4, 21.6, 28.8, 585.6, 592.8, 600];
  const line = { kind: "line", role: "staffLine", x: 0, x2: WIDTH, thickness: 0.94 } as const;
  const score = oneSystem(heights.map((y) => ({ ...line, y, y2: y })));
  const { target } = paint(score, ratio, 0.4);
  const column = alphasOf(target).filter((_, pixel) => pixel % target.canvas.width === 100);
  expect(new Set(column)).toEqual(new Set([0, 255]));
  const strength = Math.round(0.94 * ratio);
  expect(column.filter((alpha) => alpha === 255)).toHaveLength(strength * heights.length);
});

test.each([
  ["standard notation", 0, 5, 7],
  ["tablature", 1, 6, 11],
])("on an ordinary screen the lines of %s are equally far apart", (_, index, lineCount, gap) => {
  const { document: score } = engrave(song("rw"), defaultEngraveOptions({ width: WIDTH, scale: 1.2 }));
  const column = alphasOf(paint(score, 1, 0).target).filter((_, pixel) => pixel % WIDTH === WIDTH - 100);
  const { lineTop } = score.hitIndex.systems[0]!.staves[index]!;
  const first = column.indexOf(255, Math.floor(lineTop) - 2);
  const lines = [...column.keys()].filter((row) => row >= first && column[row] === 255).slice(0, lineCount);
  expect(lines.map((row) => row - first)).toEqual(lines.map((_, line) => line * gap));
});

test.each(RATIOS)("at pixel ratio %d all stems are equally strong", (ratio) => {
  const xs = [10, 20.2, 30.5, 40.7, 50.9];
  const stem = { kind: "line", role: "main", y: 0, y2: 600, thickness: 0.86 } as const;
  const { target } = paint(oneSystem(xs.map((x) => ({ ...stem, x, x2: x }))), ratio, 0);
  const { width } = target.canvas;
  const row = alphasOf(target).slice(100 * width, 101 * width);
  expect(new Set(row)).toEqual(new Set([0, 255]));
  expect(row.filter((alpha) => alpha === 255)).toHaveLength(Math.round(0.86 * ratio) * xs.length);
});

test("only what is missing is drawn, and a tile of another size is missing", () => {
  const text = Array(40).fill("q q q q").join(" | ");
  const engraved = (width: number) => engrave(song(text), defaultEngraveOptions({ width })).document;
  const cache = newCache();
  const score = engraved(WIDTH);
  expect(paint(score, 1, 0, { cache }).report.rasterized).toBeGreaterThan(0);
  const { report } = paint(score, 1, 0, { cache });
  expect(report).toMatchObject({ rasterized: 0, blitted: report.tiles });
  const narrower = { ...score, documentSize: { ...score.documentSize, width: WIDTH - 20 } };
  const lastColumn = paint(narrower, 1, 0, { cache });
  expect(lastColumn.report.rasterized).toBe(report.tiles / 2);
  const fresh = paint(narrower, 1, 0).target;
  expect(alphasOf(lastColumn.target).join()).toBe(alphasOf(fresh).join());
});
