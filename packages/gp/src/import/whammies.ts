import { clamp, WHAMMY_RANGE, type Whammy, type WhammyType } from "@quavrelle/model";
import type { CurvePoint } from "./curves.ts";

/**
 * The whammy that the points draw; undefined without points. It `continues` when the beat before had one:
 * a bar already bent is then no predive.
 */
export function whammyOf(points: readonly CurvePoint[], continues: boolean): Whammy | undefined {
  const [first, second, third] = points;
  const last = points.at(-1);
  if (!first || !last) return undefined;
  if (points.length === 2) return direct(first, last, continues);
  if (points.length > 4 || (points.length === 4 && second!.value !== third!.value)) {
    return { type: "custom", points };
  }
  const into = Math.sign(second!.value - first.value);
  const outOf = Math.sign(last.value - second!.value);
  if (into === outOf) return direct(first, last, continues);
  if (into + outOf !== 0) return { type: "custom", points };
  const isPointed = points.length === 4 && second!.offset === third!.offset;
  return { type: "dip", points: isPointed ? [first, second!, last] : points };
}

function direct(first: CurvePoint, last: CurvePoint, continues: boolean): Whammy {
  const isPredived = first.value !== 0 && !continues;
  const [plain, predived]: readonly WhammyType[] =
    first.value === last.value ? ["hold", "predive"] : ["dive", "prediveDive"];
  return { type: isPredived ? predived! : plain!, points: [first, last] };
}

/**
 * The whammy up to the first point that goes back in time, with every value in range. A curve written twice
 * goes back where it begins anew.
 */
export function trimmedWhammy({ type, points }: Whammy): {
  readonly whammy: Whammy;
  readonly dropped: number;
} {
  const backward = points.findIndex(({ offset }, index) => offset < (points[index - 1]?.offset ?? offset));
  const kept = backward < 0 ? points : points.slice(0, backward);
  return {
    whammy: { type, points: kept.map((point) => ({ ...point, value: clamp(point.value, ...WHAMMY_RANGE) })) },
    dropped: points.length - kept.length,
  };
}
