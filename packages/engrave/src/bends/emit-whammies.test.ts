import type { WhammyType } from "@quavrelle/model";
import { song, withFields } from "@quavrelle/model/testing";
import type { LinePrimitive } from "@quavrelle/paint";
import { expect, test } from "vitest";
import { drawn, drawnGlyphs } from "../testing.ts";

const whammy = (type: WhammyType, ...points: readonly (readonly [number, number])[]) => ({
  type,
  points: points.map(([offset, value]) => ({ offset, value })),
});
const DIVE = whammy("dive", [0, 0], [60, -8]);
const beat = (bar: number, index: number) => `tracks[0].bars[${bar}].voices[0].beats[${index}]`;

/** What a song of tablature is drawn with, and the slanted lines of its whammies. */
function graphOf(text: string, fields: Record<string, unknown>) {
  const primitives = drawn(withFields(song(text), { "tracks[0].showStandardNotation": false, ...fields }));
  const lines = primitives.filter((item): item is LinePrimitive => item.kind === "line");
  const staffTop = Math.min(...lines.filter(({ role }) => role === "staffLine").map(({ y }) => y));
  return { primitives, staffTop, lines: lines.filter(({ x, y, x2, y2 }) => x !== x2 && y !== y2) };
}

test("a dive keeps to its band, right above the staff, whatever another bar reaches up to", () => {
  const points = [
    { offset: 0, quarterTones: 0 },
    { offset: 60, quarterTones: 12 },
  ];
  const { lines, staffTop } = graphOf("w | w", {
    barNumberDisplay: "hide",
    [`${beat(0, 0)}.notes[0].bend`]: { type: "bend", points },
    [`${beat(1, 0)}.whammy`]: DIVE,
  });
  const ys = lines.flatMap(({ y, y2 }) => [y, y2]);
  expect(Math.max(...ys)).toBeLessThan(staffTop);
  expect(Math.min(...ys)).toBeGreaterThan(staffTop - 5);
});

test.each([
  [
    "the next bar's whammy",
    "h h | h h",
    { [`${beat(1, 0)}.whammy`]: whammy("hold", [0, -8], [60, -8]) },
    true,
  ],
  ["the end of its beat", "h h | h h", {}, false],
])("a whammy at a bar's end runs to %s", (_, text, fields, isJoined) => {
  const { lines, primitives } = graphOf(text, { [`${beat(0, 1)}.whammy`]: DIVE, ...fields });
  const notes = primitives.filter((item) => item.kind === "text" && item.text === "0");
  const nextNote = notes.map((item) => (item.kind === "text" ? item.x : 0)).sort((a, b) => a - b)[2]!;
  expect(Math.max(...lines.filter((line) => line.x < nextNote).map(({ x2 }) => x2)) > nextNote).toBe(
    isJoined,
  );
});

test("lines leave room for the values", () => {
  const dip = whammy("dip", [0, 0], [30, -4], [60, 0]);
  const { lines, primitives } = graphOf("w", { [`${beat(0, 0)}.whammy`]: dip });
  const label = primitives.find((item) => item.kind === "text" && item.text === "-1");
  if (label?.kind !== "text") throw new Error("no value");
  const isCovered = ({ x, y, x2, y2 }: LinePrimitive) =>
    [0, 0.25, 0.5, 0.75, 1].some(
      (part) =>
        Math.abs(x + (x2 - x) * part - label.x) < 0.7 && Math.abs(y + (y2 - y) * part - label.y) < 0.6,
    );
  expect(lines.filter(isCovered)).toEqual([]);
});

test("a staff with noteheads shows the pitch that a dive ends at", () => {
  const model = withFields(song("h@3:7 h"), { [`${beat(0, 0)}.whammy`]: DIVE });
  const [small, ...others] = drawnGlyphs(model, "noteheadBlack");
  const [struck, next] = drawnGlyphs(model, "noteheadHalf");
  expect(others).toEqual([]);
  // D5 falls by two whole steps to B flat or A sharp.
  expect((small!.y - struck!.y) * 2).toBe(3);
  expect(small!.x).toBeGreaterThan(struck!.x);
  expect(small!.x).toBeLessThan(next!.x);
});
