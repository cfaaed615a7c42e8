import { isNumberInRange } from "../plain-values.ts";
import type { Whammy } from "../records/beat.ts";
import type { Bend } from "../records/note.ts";

/** Bends and whammies are curves over a beat: points with an offset from 0 to this. */
export const CURVE_END = 60;

/** In quarter tones. */
export const BEND_RANGE = [0, 12] as const;
export const WHAMMY_RANGE = [-32, 32] as const;

/** Whether every point lies on the beat, none before the one it follows, with a value in range. */
function isCurve<Point extends { readonly offset: number }>(
  points: readonly Point[],
  isInRange: (point: Point) => boolean,
): boolean {
  let floor = 0;
  return points.every((point) => {
    const isNext = isNumberInRange(point.offset, floor, CURVE_END) && isInRange(point);
    floor = point.offset;
    return isNext;
  });
}

/** Also true of a bend without points. */
export const isBendCurve = ({ points }: Bend): boolean =>
  isCurve(points, ({ quarterTones }) => isNumberInRange(quarterTones, ...BEND_RANGE));

/** Also true of a whammy without points, which no song may keep. */
export const isWhammyCurve = ({ points }: Whammy): boolean =>
  isCurve(points, ({ value }) => isNumberInRange(value, ...WHAMMY_RANGE));
