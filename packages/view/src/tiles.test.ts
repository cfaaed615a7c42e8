import type { Primitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { boundsOf } from "./primitive-bounds.ts";
import { intersectsTile, systemTiles, tileKey } from "./tiles.ts";

test("a system is cut row by row, the last row and column to its size", () => {
  const tiles = systemTiles({ height: 600 }, 256, 1024, 1500);
  expect(tiles.map(({ index, column }) => `${index},${column}`)).toEqual([
    "0,0",
    "0,1",
    "1,0",
    "1,1",
    "2,0",
    "2,1",
  ]);
  expect(tiles.at(-1)).toMatchObject({ top: 512, height: 88, left: 1024, width: 476 });
  expect(systemTiles({ height: 0 }, 256, 1024, 1500)).toEqual([]);
});

test("no text can pass for another tile's key", () => {
  const tile = { tileIndex: 0, tileColumn: 0, devicePixelRatio: 1 };
  const a = tileKey({ ...tile, contentKey: "a|0|0|1|1:b", themeKey: "c" });
  const b = tileKey({ ...tile, contentKey: "a", themeKey: "b|0|0|1|1:c" });
  expect(a).not.toBe(b);
});

const role = "main";
const stroke = { role, mode: "stroke", thickness: 4 } as const;

test.each<[string, Primitive, number[]]>([
  ["line", { kind: "line", role, x: 9, y: 5, x2: 1, y2: 5, thickness: 2 }, [0, 10, 4, 6]],
  [
    "outline",
    { kind: "rect", role, x: 1, y: 1, width: 4, height: 5, filled: false, thickness: 2 },
    [0, 6, 0, 7],
  ],
  ["glyph", { kind: "glyph", role, x: 1, y: 1, glyph: "timeSig4", size: 10 }, [1.8, 19, -9.04, 11]],
  ["text", { kind: "text", role, x: 50, y: 50, text: "ab", size: 10 }, [20, 80, 40, 60]],
  [
    "upright text",
    { kind: "text", role, x: 50, y: 50, text: "ab", size: 10, orientation: "vertical" },
    [40, 60, 20, 80],
  ],
  [
    "path",
    {
      kind: "path",
      points: [
        { x: 5, y: 9 },
        { x: 3, y: 7 },
      ],
      ...stroke,
    },
    [1, 7, 5, 11],
  ],
  [
    "curve",
    {
      kind: "curve",
      start: { x: 0, y: 0 },
      segments: [{ control1: { x: -4, y: 8 }, control2: { x: 4, y: 0 }, to: { x: 2, y: 0 } }],
      ...stroke,
    },
    [-6, 6, -2, 10],
  ],
])("the bounds of a %s hold its ink", (_, primitive, [left, right, top, bottom]) => {
  const { all: bounds } = boundsOf([primitive]);
  for (const [edge, value] of Object.entries({ left, right, top, bottom })) {
    expect(bounds[edge as "left"]).toBeCloseTo(value!);
  }
});

test("what ends on a tile's edge is painted into it, what is empty into none", () => {
  const system = { y: 100, originY: 120 };
  const [tile] = systemTiles({ height: 100 }, 256, 1024, 500);
  const edge = { left: -9, right: 0, top: -30, bottom: -20 };
  expect(intersectsTile(edge, system, tile!)).toBe(true);
  expect(intersectsTile({ ...edge, bottom: -21 }, system, tile!)).toBe(false);
  const { all: empty } = boundsOf([{ kind: "path", points: [], ...stroke }]);
  expect(intersectsTile(empty, system, tile!)).toBe(false);
});
