import { CURVE_END, clamp, type Whammy, type WhammyPoint, type WhammyType } from "@quavrelle/model";

/** How far the editor's shapes go down, in quarter tones. */
export const MAX_DEPTH = 12;

type Shape = readonly (readonly [offset: number, value: number])[];

const HELD = (depth: number): Shape => [
  [0, -depth],
  [CURVE_END, -depth],
];

const SHAPES: Readonly<Record<WhammyType, (depth: number) => Shape>> = {
  dive: (depth) => [
    [0, 0],
    [CURVE_END, -depth],
  ],
  dip: (depth) => [
    [0, 0],
    [CURVE_END / 2, -depth],
    [CURVE_END, 0],
  ],
  hold: HELD,
  predive: HELD,
  prediveDive: (depth) => [
    [0, -Math.max(1, Math.floor(depth / 2))],
    [CURVE_END, -depth],
  ],
  custom: () => [],
};

/** The curve of a type that goes down by so many quarter tones. A custom curve has none but its own. */
export const shapeFor = (type: WhammyType, depth: number): readonly WhammyPoint[] =>
  SHAPES[type](depth).map(([offset, value]) => ({ offset, value }));

/** The depth that the editor starts with. */
export function depthOf(whammy: Whammy | null): number {
  if (!whammy || whammy.type === "custom") return 4;
  return clamp(Math.max(...whammy.points.map(({ value }) => Math.abs(value))), 1, MAX_DEPTH);
}

/**
 * The curve that the editor shows and applies. As long as type and depth are those of the whammy it began with,
 * that one's own points stay: imported ones are often no standard shape.
 */
export const curveFor = (type: WhammyType, depth: number, initial: Whammy | null): readonly WhammyPoint[] =>
  initial?.type === type && (type === "custom" || depth === depthOf(initial))
    ? initial.points
    : shapeFor(type, depth);
