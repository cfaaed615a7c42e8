import { CURVE_OFFSET_UNIT, CURVE_VALUE_UNIT } from "../tables/properties.ts";

interface Point {
  readonly offset: number;
  /** Quarter tones. */
  readonly value: number;
}

/** A bend or whammy in the file's own numbers and names, in the order in which a "Whammy" element has them. */
interface CurveTexts {
  readonly OriginValue: string;
  readonly MiddleValue: string;
  readonly DestinationValue: string;
  readonly OriginOffset: string;
  readonly MiddleOffset1: string;
  readonly MiddleOffset2: string;
  readonly DestinationOffset: string;
}

/**
 * The file's form of a curve: a start, an end, and between them one value that may last for a while. A straight
 * line gets its own middle. Null for curves that need more.
 */
export function curveTexts(points: readonly Point[]): CurveTexts | null {
  const [first, second, third = second] = points;
  const last = points.at(-1);
  if (!first || !second || !last || points.length > 4) return null;
  const middle = {
    offset: (first.offset + last.offset) / 2,
    value: (first.value + last.value) / 2,
  };
  const [from, to] = points.length === 2 ? [middle, middle] : [second, points.length === 4 ? third! : second];
  if (from.value !== to.value) return null;
  return {
    OriginValue: valueText(first.value),
    MiddleValue: valueText(from.value),
    DestinationValue: valueText(last.value),
    OriginOffset: offsetText(first.offset),
    MiddleOffset1: offsetText(from.offset),
    MiddleOffset2: offsetText(to.offset),
    DestinationOffset: offsetText(last.offset),
  };
}

const valueText = (value: number): string => (value * CURVE_VALUE_UNIT).toFixed(6);

/** The shortest number that is read as the very same offset, or the nearest there is. */
function offsetText(offset: number): string {
  const exact = offset / CURVE_OFFSET_UNIT;
  const candidates = [Math.round(exact).toFixed(6), exact.toFixed(6), String(exact)];
  return candidates.find((text) => Number(text) * CURVE_OFFSET_UNIT === offset) ?? exact.toFixed(6);
}

/**
 * The curve without points that say nothing: repeated ones, and those at its end where it only stays. The very same when
 * all of them say something.
 */
export function plainCurve<Place extends { readonly offset: number }>(
  points: readonly Place[],
  heightOf: (point: Place) => number,
): readonly Place[] {
  const isNew = (point: Place, index: number): boolean =>
    index === 0 ||
    point.offset !== points[index - 1]!.offset ||
    heightOf(point) !== heightOf(points[index - 1]!);
  const told = points.filter(isNew);
  while (told.length > 2 && heightOf(told.at(-1)!) === heightOf(told.at(-2)!)) told.pop();
  return told.length === points.length ? points : told;
}
