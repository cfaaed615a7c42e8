import { clamp } from "../clamp.ts";
import { mapRecords } from "../edit/map-records.ts";
import { CURVE_END } from "../validate/curves.ts";

/** A number within the bounds; the lower bound in the place of what is no finite number. */
export const clampFinite = (value: number, low: number, high: number): number =>
  Number.isFinite(value) ? clamp(value, low, high) : low;

/**
 * The points of a bend or whammy with every offset on the beat and none before the one it follows, and
 * with every value in range. The same list when that was so.
 */
export function repairCurve<
  Key extends string,
  Point extends { readonly offset: number } & Record<Key, number>,
>(points: readonly Point[], valueKey: Key, [low, high]: readonly [number, number]): readonly Point[] {
  let floor = 0;
  return mapRecords(points, (point) => {
    floor = Math.max(floor, clampFinite(point.offset, 0, CURVE_END));
    const value = clampFinite(point[valueKey], low, high);
    if (point.offset === floor && point[valueKey] === value) return point;
    return { ...point, offset: floor, [valueKey]: value };
  });
}
