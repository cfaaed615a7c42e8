import type { Bend, BendType } from "@quavrelle/model";
import type { CurvePoint } from "./curves.ts";

/**
 * The bend that the points draw; undefined without points. A bend `continues` when the note it is tied to was
 * bent: it then starts where that one ended, not before it is struck.
 */
export function bendOf(points: readonly CurvePoint[], continues: boolean): Bend | undefined {
  const [first, second, third] = points;
  const last = points.at(-1);
  if (!first || !last) return undefined;
  if (points.length > 4 || (points.length === 4 && second!.value !== third!.value)) {
    return toBend("custom", points);
  }
  const peak = points.length > 2 ? second!.value : last.value;
  if (last.value >= first.value && peak > last.value) return toBend("bendRelease", withoutRepeat(points));
  return toBend(directType(first.value, last.value, continues), [first, last]);
}

function directType(from: number, to: number, continues: boolean): BendType {
  if (to < from) return continues ? "release" : "prebendRelease";
  const isPrebent = from > 0 && !continues;
  if (to > from) return isPrebent ? "prebendBend" : "bend";
  return isPrebent ? "prebend" : "hold";
}

/** Two middle points at one place are one. */
const withoutRepeat = (points: readonly CurvePoint[]): readonly CurvePoint[] =>
  points.filter(({ offset }, index) => index !== 2 || points.length < 4 || offset !== points[1]?.offset);

/** No point may stand before the one it follows. */
function toBend(type: BendType, points: readonly CurvePoint[]): Bend {
  let reached = 0;
  return {
    type,
    points: points.map(({ offset, value }) => {
      reached = Math.max(reached, offset);
      return { offset: reached, quarterTones: value };
    }),
  };
}
