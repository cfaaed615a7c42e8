import type { BeatModel, Bend, Whammy } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import { stringLine } from "../staves.ts";
import type { BendFrame, BendGraph, BendPath, RenderPoint, WhammyGraph } from "../types/bends.ts";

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

/**
 * The arrows for which tablature keeps room behind a fret: those of a bend that goes up and comes down. Behind a grace
 * note there is none for any other, either.
 */
export function arrowsBehind(bend: Bend, isTied: boolean, isGrace: boolean): number {
  const { points, rise } = bendRender(bend, isTied, true) ?? { points: [], rise: false };
  const changes = points.slice(1).map(({ value }, index) => value - points[index]!.value);
  if (!changes.some((change) => change < 0 || (isGrace && change > 0))) return 0;
  if (rise) return 1;
  return points[0]!.value === 0 ? Math.min(2, changes.filter(Boolean).length) : 0;
}

/** The drawable points of a beat's whammy; undefined for a rest and for a beat without one. */
export const whammyPointsOf = (beat: BeatModel): readonly RenderPoint[] | undefined =>
  beat.isRest || !beat.whammy ? undefined : whammyRenderPoints(beat.whammy);

/** The drawable points of a whammy; undefined without any. */
export function whammyRenderPoints(whammy: Whammy): readonly RenderPoint[] | undefined {
  const points = normalizeBendPoints(whammy.points);
  if (!points || whammy.type === "custom") return points;
  return spread(points, whammy.type === "dip" && points.length >= 3 ? [0, 1, -1] : [0, -1]);
}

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

/** Bends of one chord arrive together, and so share their arrow, also where their points are a hair apart. */
function atSameMoments(points: readonly RenderPoint[]): readonly RenderPoint[] {
  const rounded = points.map(({ offset, value }) => ({
    offset: MOMENT * Math.round(offset / MOMENT),
    value,
  }));
  const isDistinct = new Set(rounded.map(({ offset }) => offset)).size === points.length;
  return isDistinct ? rounded : points;
}

/** Between moments of a bend that files put apart though they are meant as one, in sixtieths of the beat. */
const MOMENT = 5;

/** Values of chosen points spread evenly over the beat. */
const spread = (points: readonly RenderPoint[], chosen: readonly number[]): readonly RenderPoint[] =>
  chosen.map((index, place) => ({
    offset: (60 * place) / (chosen.length - 1),
    value: points.at(index)!.value,
  }));

/** On a staff with noteheads, bends rise from the top of their heads to levels above the highest of them. */
export const headBendFrame = (top: number, highest: number): BendFrame => ({
  levelBase: highest,
  zeroStart: top,
  riseStart: top,
  zeroEnd: highest,
});

/** On tablature, bends rise from their string to levels above the staff, and return to the highest string. */
export function tabBendFrame(
  { string, topString, graceIndex }: BendGraph,
  lineCount: number,
  metrics: EngraveMetrics,
): BendFrame {
  const yOf = (place: number) => stringLine(place, lineCount) * metrics.tabLineGap;
  const numberSize = metrics.tabTextSize * (graceIndex === undefined ? 1 : metrics.graceScale);
  return {
    levelBase: -metrics.bendStaffPadding,
    zeroStart: yOf(string),
    riseStart: yOf(string) - numberSize / 2,
    zeroEnd: yOf(topString),
  };
}

/**
 * The heights of a bend's points. Levels grow with the value, and neighbouring levels stay far enough apart for
 * an arrowhead.
 */
export function solveBendPath(
  points: readonly RenderPoint[],
  rise: boolean,
  frame: BendFrame,
  metrics: EngraveMetrics,
): BendPath {
  const arrow = metrics.bendArrowSize;
  const ys: number[] = [];
  let previous = rise ? { value: 0, y: frame.riseStart } : undefined;
  points.forEach(({ value }, index) => {
    let y = index === 0 ? frame.zeroStart : frame.zeroEnd;
    if (value !== 0) {
      y = frame.levelBase - value * metrics.bendHeightPerQuarterTone;
      if (previous && value === previous.value) y = previous.y;
      else if (previous && value > previous.value) {
        y = Math.min(y, previous.y - Math.max(arrow, previous.value === 0 ? LEAST_RISE : 0));
      } else if (previous) y = Math.max(y, previous.y + arrow);
      if (points[index + 1]?.value === 0) y = Math.min(y, frame.zeroEnd - arrow);
    }
    ys.push(y);
    previous = { value, y };
  });
  return { ys, riseFrom: rise ? frame.riseStart : undefined };
}

/** A bend rises at least so far from its note, in staff spaces: a quarter tone must not look like a straight line. */
const LEAST_RISE = 1.9;

/** The top of a bend's curve with the value written over it. */
export function bendInkTop({ ys, riseFrom }: BendPath, metrics: EngraveMetrics): number {
  const top = Math.min(...ys, riseFrom ?? Number.POSITIVE_INFINITY);
  return top - metrics.bendLabelPadding - metrics.effectTextSize;
}

const QUARTER_SIGNS = ["", "¼", "½", "¾"];

/** Whole steps with a fraction; 0 is empty. */
const stepsText = (quarterTones: number): string =>
  (quarterTones >= 4 ? String(Math.trunc(quarterTones / 4)) : "") + QUARTER_SIGNS[quarterTones % 4];

/** How far a note is bent, as tablature writes it, to the nearest quarter tone: "½", "full", "1½". Empty for no bend. */
export function bendValueText(value: number): string {
  const quarterTones = Math.round(value);
  return quarterTones === 4 ? "full" : stepsText(quarterTones);
}

/** How far the whammy bar is moved: "-1½", "2". Empty for its rest position. */
export function whammyValueText(value: number): string {
  const quarterTones = Math.round(value);
  return (quarterTones < 0 ? "-" : "") + stepsText(Math.abs(quarterTones));
}

interface WhammyStroke {
  readonly from: RenderPoint;
  readonly to: RenderPoint;
}

interface WhammyLabel extends RenderPoint {
  readonly text: string;
}

interface WhammyShape {
  readonly strokes: readonly WhammyStroke[];
  readonly labels: readonly WhammyLabel[];
}

/** The strokes of a whammy from the value at which its beat is entered, and the values written at their ends. */
export function whammyShape({ points, enter }: Pick<WhammyGraph, "points" | "enter">): WhammyShape {
  const first = points[0]!;
  const path = first.value === enter ? points : [{ offset: first.offset, value: enter }, ...points];
  const strokes = path.slice(1).map((to, index) => ({ from: path[index]!, to }));
  const labels: WhammyLabel[] = [];
  for (const { from, to } of strokes) {
    const text = from.value === to.value ? "" : whammyValueText(to.value);
    // Beside a vertical stroke there is room at its upper end only.
    const value = from.offset === to.offset ? Math.max(from.value, to.value) : to.value;
    if (text) labels.push({ offset: to.offset, value, text });
  }
  return { strokes, labels };
}

/** How far a value is drawn from the zero line, in staff spaces; upwards is positive. */
export function whammyHeight(value: number, metrics: EngraveMetrics): number {
  if (value === 0) return 0;
  const doublings = Math.log2(Math.max(Math.abs(value), 1) / 2);
  return Math.sign(value) * (metrics.whammyBaseHeight + doublings * metrics.whammyHeightPerDoubling);
}

/** How far a whammy goes below and above its zero line with its labels, in staff spaces. */
export function whammyGraphExtent(
  whammy: Pick<WhammyGraph, "points" | "enter">,
  metrics: EngraveMetrics,
): { readonly dip: number; readonly rise: number } {
  const { strokes, labels } = whammyShape(whammy);
  const heights = strokes.flatMap(({ from, to }) => [
    whammyHeight(from.value, metrics),
    whammyHeight(to.value, metrics),
  ]);
  const labelTops = labels.map(
    ({ value }) => whammyHeight(value, metrics) + metrics.whammyLabelPadding + metrics.effectTextSize,
  );
  return { dip: Math.max(0, -Math.min(0, ...heights)), rise: Math.max(0, ...heights, ...labelTops) };
}
