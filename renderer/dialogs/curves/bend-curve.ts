import type { Bend, BendPoint } from "@quavrelle/model";
import { COLUMN, type CurvePoint } from "./paper.ts";

const bend = (type: Bend["type"], ...points: readonly [offset: number, quarterTones: number][]): Bend => ({
  type,
  points: points.map(([offset, quarterTones]) => ({ offset, quarterTones })),
});

/** What a new bend starts as. */
export const FULL_BEND = bend("bend", [0, 0], [60, 4]);

/** Bends at one click; their names are the same in every language. */
export const BEND_PRESETS: Readonly<Record<string, Bend>> = {
  half: bend("bend", [0, 0], [60, 2]),
  full: FULL_BEND,
  "1.5": bend("bend", [0, 0], [60, 6]),
  release: bend("bendRelease", [0, 0], [30, 4], [60, 0]),
  prebend: bend("prebend", [0, 4], [60, 4]),
};

/** Imported points may lie between the columns: each belongs to the nearest. */
const isInColumn = (point: BendPoint, offset: number): boolean =>
  Math.round(point.offset / COLUMN) * COLUMN === offset;

/** The curve with this as the only point of its column. */
export const withPoint = (
  points: readonly BendPoint[],
  { offset, value }: CurvePoint,
): readonly BendPoint[] =>
  [...points.filter((point) => !isInColumn(point, offset)), { offset, quarterTones: value }].sort(
    (a, b) => a.offset - b.offset,
  );

/** The curve without the points of a column; the very same one when fewer than two would remain. */
export function withoutColumn(points: readonly BendPoint[], offset: number): readonly BendPoint[] {
  const others = points.filter((point) => !isInColumn(point, offset));
  return others.length < 2 ? points : others;
}
