import type { BeatModel, Bend, Whammy } from "@quavrelle/model";
import type { RenderPoint } from "../types/bends.ts";

/**
 * The points that can be drawn: of two at one offset the later holds. Undefined when fewer than two remain or
 * nothing is bent.
 */
function normalizeBendPoints(points: readonly RenderPoint[]): readonly RenderPoint[] | undefined {
  const kept: RenderPoint[] = [];
  for (const { offset, value } of points) {
    if (kept.at(-1)?.offset === offset) kept.pop();
    kept.push({ offset, value });
  }
  return kept.length < 2 || kept.every(({ value }) => value === 0) ? undefined : kept;
}

/** Between moments of a bend that files put apart though they are meant as one, in sixtieths of the beat. */
const MOMENT = 5;

/** Bends of one chord arrive together, and so share their arrow, also where their points are a hair apart. */
function atSameMoments(points: readonly RenderPoint[]): readonly RenderPoint[] {
  const rounded = points.map(({ offset, value }) => ({
    offset: MOMENT * Math.round(offset / MOMENT),
    value,
  }));
  const isDistinct = new Set(rounded.map(({ offset }) => offset)).size === points.length;
  return isDistinct ? rounded : points;
}

/** Values of chosen points spread evenly over the beat. */
const spread = (points: readonly RenderPoint[], chosen: readonly number[]): readonly RenderPoint[] =>
  chosen.map((index, place) => ({
    offset: (60 * place) / (chosen.length - 1),
    value: points.at(index)!.value,
  }));

interface BendRender {
  readonly points: readonly RenderPoint[];
  /** Starts bent, and is drawn with a rise from the note. */
  readonly rise: boolean;
}

/** The drawable points of a bend; undefined without any. Tablature draws them at fixed offsets. */
export function bendRender(bend: Bend, isTied: boolean, normalizeOffsets: boolean): BendRender | undefined {
  const stored = normalizeBendPoints(
    bend.points.map(({ offset, quarterTones }) => ({ offset, value: quarterTones })),
  );
  if (!stored) return undefined;
  let points = atSameMoments(stored);
  if (normalizeOffsets && bend.type !== "custom") {
    const isRelease = bend.type === "bendRelease" && stored.length >= 3;
    points = spread(stored, isRelease ? (stored.length > 3 ? [0, 1, 2, -1] : [0, 1, -1]) : [0, -1]);
  }
  const rise = points[0]!.value !== 0 && !isTied;
  return { points: rise && bend.type === "prebend" ? points.slice(0, 1) : points, rise };
}

/** The drawable points of a whammy; undefined without any. */
export function whammyRenderPoints(whammy: Whammy): readonly RenderPoint[] | undefined {
  const points = normalizeBendPoints(whammy.points);
  if (!points || whammy.type === "custom") return points;
  return spread(points, whammy.type === "dip" && points.length >= 3 ? [0, 1, -1] : [0, -1]);
}

/** The drawable points of a beat's whammy; undefined for a rest and for a beat without one. */
export const whammyPointsOf = (beat: BeatModel): readonly RenderPoint[] | undefined =>
  beat.isRest || !beat.whammy ? undefined : whammyRenderPoints(beat.whammy);
