/*
 * Checks how a system is cut into tiles, when a tile's key changes, and which drawings reach into
 * a tile. The cutting tests use systems without segments, so that only height and staves decide.
 * The key test engraves a real song twice and compares the keys of both results. The last two
 * tests check the bounds of single primitives and then the edge comparison that relies on such
 * bounds.
 */
import { defaultEngraveOptions, engrave } from "@quavrelle/engrave";
import { song } from "@quavrelle/model/testing";
import type { EngravedSystem, Primitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { boundsOf } from "./primitive-bounds.ts";
import { intersectsTile, systemTiles, tileKey } from "./tiles.ts";

/** A system without music. */
const blank = (height: number, staves: EngravedSystem["staves"] = []): EngravedSystem => ({
  y: 0,
  height,
  originY: 0,
  firstBar: 0,
  lastBar: 0,
  staves,
  segments: [],
});

test("a system is cut row by row, the last row and column to its size", () => {
  const tiles = systemTiles(blank(600), 1, 256, 1024, 1500);
  expect(tiles.map(({ top, left }) => `${top},${left}`)).toEqual([
    "0,0",
    "0,1024",
    "256,0",
    "256,1024",
    "512,0",
    "512,1024",
  ]);
  // Of 600, two full rows leave 600 - 512 = 88, and of 1500, one full column leaves 1500 - 1024 =
  // 476.
  expect(tiles.at(-1)).toMatchObject({ top: 512, height: 88, left: 1024, width: 476 });
  expect(systemTiles(blank(0), 1, 256, 1024, 1500)).toEqual([]);
});

test("rows begin with staves, of which those close together share one", () => {
  const staves = [40, 100, 120, 200].map((top) => ({ top, lineGap: 6, lineCount: 5, lineThickness: 1 }));
  const rows = systemTiles(blank(300, staves), 1, 256, 1024, 1000);
  // A row begins three line gaps, here 18, over its staff. The staff at 40 would start one at 22,
  // less than an eighth of 256 from the top, so it stays in row 0. The one at 120 would start at
  // 102, only 20 after the row at 82, and shares that.
  expect(rows.map(({ top }) => top + 18)).toEqual([18, 100, 200]);
});

test("an edit changes the key of the tiles that show it, and of no other", () => {
  const band = (fret: number) => song(`${"guitar: q q q q | w\n".repeat(5)}guitar: q@3:${fret} q q q | w`);
  const options = defaultEngraveOptions({ width: 1200 });
  const before = engrave(band(5), options);
  const after = engrave(band(7), options, before.session);
  const keysOf = ({ document }: typeof before) => {
    const system = document.systems[0]!;
    // Tiles as wide as the document give one per row. The keys are compared by index below, so
    // both engravings must be cut into the same rows.
    return systemTiles(system, 1, 256, 1200, 1200).map((tile) => tileKey(system, tile, 1, "light"));
  };
  const keys = keysOf(after);
  // Its tablature, and the notes over it.
  expect(keysOf(before).filter((key, index) => key !== keys[index])).toHaveLength(2);
});

const role = "main";
const stroke = { role, mode: "stroke", thickness: 4 } as const;

// The numbers are left, right, top and bottom. Strokes reach half their thickness beyond their
// points: the line from 9 back to 1 with thickness 2 spans 0 to 10. A curve counts its control
// points too, so -4 to 4 with thickness 4 becomes -6 to 6.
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
  const system = { ...blank(100), y: 100, originY: 120 };
  const [tile] = systemTiles(system, 1, 256, 1024, 500);
  // The tile's top edge is 100 + 0 - 120 = -20 and its left edge 0, so these bounds touch just its
  // corner.
  const edge = { left: -9, right: 0, top: -30, bottom: -20 };
  expect(intersectsTile(edge, system, tile!)).toBe(true);
  expect(intersectsTile({ ...edge, bottom: -21 }, system, tile!)).toBe(false);
  const { all: empty } = boundsOf([{ kind: "path", points: [], ...stroke }]);
  expect(intersectsTile(empty, system, tile!)).toBe(false);
});
