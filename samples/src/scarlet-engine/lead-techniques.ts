import type { BendPoint, BendType } from "@quavrelle/model";
import type { StringExtras } from "../writing/index.ts";

export const vibrato: StringExtras = { vibrato: "wide" };
export const fromBelow: StringExtras = { slide: { in: "fromBelow" } };
/** Slid into and held: the long notes of a tune. */
export const singing: StringExtras = { ...fromBelow, ...vibrato };
export const hammer: StringExtras = { hammerPullToNext: true };

/** A curve through points of offset, from 0 to 60, and quarter tones. */
const bend = (type: BendType, ...points: readonly (readonly [number, number])[]): StringExtras => ({
  bend: { type, points: points.map(([offset, quarterTones]): BendPoint => ({ offset, quarterTones })) },
});

export const bendFull = bend("bend", [0, 0], [15, 4], [60, 4]);
export const bendHalf = bend("bend", [0, 0], [20, 2], [60, 2]);
export const bendRelease = bend("bendRelease", [0, 0], [20, 4], [40, 4], [60, 0]);
export const prebendRelease = bend("prebendRelease", [0, 4], [30, 4], [60, 0]);
