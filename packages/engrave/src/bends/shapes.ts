import {
  type BarModel,
  type BeatModel,
  type Bend,
  graceStepsOf,
  type NoteModel,
  noteIdentityKey,
  type Whammy,
} from "@quavrelle/model";
import type { CurveSegment, Point } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stringLine } from "../staves.ts";
import type {
  BendCarry,
  BendFrame,
  BendGraph,
  BendPath,
  RenderPoint,
  VoiceBendCarry,
  WhammyGraph,
} from "../types/bends.ts";
import type { Box } from "./emit-bends.ts";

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
      else if (previous && value > previous.value) y = Math.min(y, previous.y - arrow);
      else if (previous) y = Math.max(y, previous.y + arrow);
      if (points[index + 1]?.value === 0) y = Math.min(y, frame.zeroEnd - arrow);
    }
    ys.push(y);
    previous = { value, y };
  });
  return { ys, riseFrom: rise ? frame.riseStart : undefined };
}

/** The top of a bend's curve with the value written over it. */
export function bendInkTop({ ys, riseFrom }: BendPath, metrics: EngraveMetrics): number {
  const top = Math.min(...ys, riseFrom ?? Number.POSITIVE_INFINITY);
  return top - metrics.bendLabelPadding - metrics.effectTextSize;
}

export interface Curve {
  readonly start: Point;
  readonly segment: CurveSegment;
}

const between = (a: Point, b: Point, share: number): Point =>
  point(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share);

/** The two parts of a curve before and after a share of its way. */
function split({ start, segment }: Curve, share: number): readonly [Curve, Curve] {
  const { control1, control2, to } = segment;
  const first = between(start, control1, share);
  const middle = between(control1, control2, share);
  const last = between(control2, to, share);
  const before = between(first, middle, share);
  const after = between(middle, last, share);
  const cut = between(before, after, share);
  return [
    { start, segment: { control1: first, control2: before, to: cut } },
    { start: cut, segment: { control1: after, control2: last, to } },
  ];
}

/** The share of its way at which a curve that only runs to the right reaches an x. */
function shareAt(curve: Curve, x: number): number {
  let low = 0;
  let high = 1;
  while (high - low > 1e-4) {
    const share = (low + high) / 2;
    if (split(curve, share)[0].segment.to.x < x) low = share;
    else high = share;
  }
  return low;
}

/**
 * What a box leaves of a curve that runs to the right and starts at the height of the box. A piece before the box
 * that is shorter than `shortest` is dropped: it would read as dirt.
 */
export function cutCurve(curve: Curve, box: Box, shortest: number): readonly Curve[] {
  const { start, segment } = curve;
  const isCrossed =
    box.right > start.x && box.left < segment.to.x && box.top < start.y && box.bottom > start.y;
  if (!isCrossed) return [curve];
  const after = split(curve, shareAt(curve, box.right))[1];
  return box.left - start.x < shortest ? [after] : [split(curve, shareAt(curve, box.left))[0], after];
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

/** Whether anything of a beat is bent, its grace notes included. */
export const isBent = ({ whammy, notes, grace }: BeatModel): boolean =>
  whammy !== undefined ||
  notes.some((note) => note.bend) ||
  graceStepsOf(grace).some((step) => step.some((note) => note.bend));

const EMPTY_VOICE: VoiceBendCarry = { notes: new Map(), whammy: 0 };

export const EMPTY_BEND_CARRY: BendCarry = { voices: [] };

const voiceOf = (carry: BendCarry, voiceIndex: number): VoiceBendCarry =>
  carry.voices[voiceIndex] ?? EMPTY_VOICE;

/** The bend value at which a note starts because it is tied to a bent one, in quarter tones. */
export function carriedBendOf(carry: BendCarry, voiceIndex: number, note: NoteModel): number | undefined {
  return note.tiedToPrevious && voiceOf(carry, voiceIndex).notes.get(noteIdentityKey(note));
}

/** The whammy value at which a voice's next beat is entered, in quarter tones. */
export const carriedWhammyOf = (carry: BendCarry, voiceIndex: number): number =>
  voiceOf(carry, voiceIndex).whammy;

/** The carry after the notes of one beat or grace step; a tied note without a bend holds what it had. */
export function advanceBendCarry(
  carry: BendCarry,
  voiceIndex: number,
  step: Pick<BeatModel, "notes" | "whammy">,
): BendCarry {
  const before = voiceOf(carry, voiceIndex);
  const carriesNothing = before.notes.size === 0 && before.whammy === 0;
  if (carriesNothing && !step.whammy && !step.notes.some((note) => note.bend)) return carry;
  const notes = new Map(before.notes);
  for (const note of step.notes) {
    const key = noteIdentityKey(note);
    if (note.bend) notes.set(key, note.bend.points.at(-1)?.quarterTones ?? 0);
    else if (!note.tiedToPrevious) notes.delete(key);
  }
  const voices = [...carry.voices];
  while (voices.length < voiceIndex) voices.push(EMPTY_VOICE);
  voices[voiceIndex] = { notes, whammy: step.whammy?.points.at(-1)?.value ?? 0 };
  return { voices };
}

/** The carry after a beat with its grace notes. */
export function advanceBendCarryBeat(carry: BendCarry, voiceIndex: number, beat: BeatModel): BendCarry {
  let current = carry;
  for (const notes of graceStepsOf(beat.grace)) current = advanceBendCarry(current, voiceIndex, { notes });
  return advanceBendCarry(current, voiceIndex, beat.isRest ? { ...beat, notes: [] } : beat);
}

/** What bends and whammies run on after a bar. Gives a new carry and leaves the old one as it is. */
export function advanceBendCarryBar(carry: BendCarry, bar: BarModel): BendCarry {
  let current = carry;
  for (const [voiceIndex, voice] of bar.voices.entries()) {
    for (const beat of voice.beats) current = advanceBendCarryBeat(current, voiceIndex, beat);
  }
  return current;
}

export const isEmptyBendCarry = (carry: BendCarry): boolean =>
  carry.voices.every((voice) => voice.notes.size === 0 && voice.whammy === 0);

/** A text by which carries are compared: equal texts mean that the same is carried. Empty for an empty carry. */
export function bendCarryDigest(carry: BendCarry): string {
  if (isEmptyBendCarry(carry)) return "";
  return carry.voices
    .map((voice, index) => {
      const notes = [...voice.notes].map(([key, value]) => `${key}=${value}`).sort();
      return `${index}:${notes.join(",")};w${voice.whammy}`;
    })
    .join("/");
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
