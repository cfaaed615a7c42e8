/*
 * Draws on real canvases and measures the pixels that come out, so it needs a browser page. inkOf
 * runs a drawing inside one frame on a fresh sheet, and inkIn reduces the pixels to the first and
 * last inked columns and rows. The tests compare that box with positions worked out by hand, or
 * with the box of the same drawing made through SVG.
 */
import { expect, test } from "vitest";
import { CanvasPainter, DEFAULT_PAINT_THEME } from "./index.ts";
import type { Painter, PaintStyle } from "./painter.ts";
import { SvgPainter } from "./svg-painter.ts";

const main: PaintStyle = { kind: "role", role: "main" };
const font = { family: "sans-serif", size: 20, weight: 400 };

/** Draws on a sheet of 100 × 100 pixels and gives the box of the ink. */
function inkOf(draw: (painter: CanvasPainter) => void, scale = 1, x = 0, y = 0) {
  const context = new OffscreenCanvas(100, 100).getContext("2d")!;
  const theme = { ...DEFAULT_PAINT_THEME, textWeight: 400 };
  const painter = new CanvasPainter({ context, createPath: (data) => new Path2D(data), theme });
  painter.begin({ x: -1000, y: -1000, width: 2000, height: 2000 }, { x, y, scale });
  draw(painter);
  painter.end();
  return inkIn(context);
}

/**
 * Pixels count as ink from alpha 128 up, which leaves out faint edges. The data has four bytes a
 * pixel, alpha last, row by row: pixel 250 is column 50 of row 2. An empty sheet gives a box from
 * Infinity to -Infinity.
 */
function inkIn(context: OffscreenCanvasRenderingContext2D) {
  const { data } = context.getImageData(0, 0, 100, 100);
  const inked = [...Array(10_000).keys()].filter((pixel) => data[pixel * 4 + 3]! > 127);
  const xs = inked.map((pixel) => pixel % 100);
  const ys = inked.map((pixel) => Math.floor(pixel / 100));
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) };
}

test("a frame moves, then scales", () => {
  // The left edge lands at 2 × (100 − 100) = 0 and the width of 20 ends at column 19. Scaling
  // before moving would put it at 2 × 100 − 100 = 100, off the sheet.
  const ink = inkOf((painter) => painter.rect(100, 50, 10, 5, main, true, 0), 2, -100, -50);
  expect(ink).toEqual({ left: 0, right: 19, top: 0, bottom: 9 });
});

test("glyphs stand on their origin in staff spaces", () => {
  const { left, right, top, bottom } = inkOf((painter) => painter.glyph("noteheadBlack", 30, 50, 20, main));
  expect(left).toBe(30);
  expect(right - left).toBeCloseTo(1.18 * 20, -0.5);
  // Ink centred on y = 50 reaches equally far from the border of rows 49 and 50, so top and bottom
  // add up to 99. A precision of −0.5 tolerates about 1.58 pixels.
  expect(top + bottom).toBeCloseTo(99, -0.5);
});

test("texts stand on their middle, and upright ones read upwards", () => {
  const flat = inkOf((painter) => painter.text("HHH", 50, 50, font, main, "horizontal", "middle"));
  const upright = inkOf((painter) => painter.text("HHH", 50, 50, font, main, "vertical", "middle"));
  const end = inkOf((painter) => painter.text("HHH", 50, 50, font, main, "vertical", "end"));
  expect(Math.abs(flat.left + flat.right - 99)).toBeLessThan(4);
  expect(Math.abs(upright.top + upright.bottom - 99)).toBeLessThan(4);
  expect(upright.bottom - upright.top).toBeGreaterThan(upright.right - upright.left);
  // Upright text runs upwards to its end, so an end at y = 50 leaves the ink below it.
  expect(end.top).toBeGreaterThanOrEqual(50);
  expect(Math.abs(flat.top + flat.bottom - 99)).toBeLessThan(2);
  expect(Math.abs(upright.left + upright.right - 99)).toBeLessThan(2);
});

test.each<[string, (painter: Painter) => void]>([
  ["texts", (painter) => painter.text("12", 50, 50, font, main, "horizontal", "middle")],
  ["glyphs", (painter) => painter.glyph("noteheadBlack", 30, 50, 20, main)],
])("a drawing sets its %s at the height at which the canvas does", async (_, draw) => {
  const svg = new SvgPainter({ theme: DEFAULT_PAINT_THEME });
  draw(svg);
  const image = new Image();
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100">${svg.defs()}${svg.body()}</svg>`;
  image.src = `data:image/svg+xml,${encodeURIComponent(markup)}`;
  await image.decode();
  const context = new OffscreenCanvas(100, 100).getContext("2d")!;
  context.drawImage(image, 0, 0);
  const drawn = inkIn(context);
  const painted = inkOf(draw);
  // Each sum is twice a middle, so a difference of 2 lets the middles lie one pixel apart.
  expect(Math.abs(drawn.top + drawn.bottom - painted.top - painted.bottom)).toBeLessThanOrEqual(2);
});
