import { stackedBarMinWidth } from "../bar/columns.ts";
import { mayNeedRoom, textRoom } from "../marks/text-room.ts";
import type { BarStack, LayoutInput, SystemPlan } from "../types/aligned.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { timeGridOf } from "./columns.ts";
import { closingBar, isHiddenByMultiRest, multiRestBodyWidth } from "./multi-rest.ts";

/**
 * All bars of a score. A bar keeps its record for as long as none of its measurements changes. `previous` are those of the
 * last engraving, and `changedBars` those that were measured otherwise since.
 */
export function stackBars(
  input: StackInput,
  barCount: number,
  previous: readonly BarStack[],
  changedBars: ReadonlySet<number>,
): readonly BarStack[] {
  const { measurements } = input;
  return Array.from({ length: barCount }, (_, bar) => {
    const last = previous[bar];
    // Without staves there is no measurement that could have changed.
    if (last && measurements.length > 0 && !changedBars.has(bar)) return last;
    const first = measurements[0]?.[bar];
    const known = first && knownStacks.get(first);
    const isKnown =
      known?.staves.length === measurements.length &&
      known.staves.every((staff, index) => staff === measurements[index]![bar]);
    if (isKnown) return known;
    const stack = buildStack(
      measurements.map((staff) => staff[bar]!),
      input,
    );
    if (first) knownStacks.set(first, stack);
    return stack;
  });
}

/** By a bar's first staff. */
const knownStacks = new WeakMap<MeasuredBar, BarStack>();

function buildStack(staves: readonly MeasuredBar[], { staffKinds, metrics }: StackInput): BarStack {
  const widest = (lengthOf: (bar: MeasuredBar) => number) => Math.max(0, ...staves.map(lengthOf));
  const grid = timeGridOf(staves, staffKinds, metrics);
  const leftPad = widest((bar) => bar.leftPad);
  const rightPad = widest((bar) => bar.rightPad);
  const widthAround = (gaps: number) => leftPad + grid.lead + gaps + metrics.marginAfterLastNote + rightPad;
  const { tight, bearable, even } = grid.spacing;
  const evenWidth = widthAround(even.sum);
  const weight = widest((bar) => bar.weight);
  const scales = staves.flatMap((bar) => bar.displayScale ?? []);
  return {
    staves,
    grid,
    leftPad,
    rightPad,
    width: Math.max(stackedBarMinWidth(staves), widthAround(tight.sum)),
    bearableWidth: widthAround(bearable.sum),
    evenWidth,
    wishedWidth: Math.max(
      evenWidth,
      leftPad + metrics.marginBeforeFirstNote + weight * USUAL_DENSITY + rightPad,
    ),
    leadWidth: widest((bar) => bar.leftPad + bar.leadWidth) - leftPad,
    courtesyWidth: widest((bar) => bar.rightPad + bar.courtesyWidth) - rightPad,
    weight,
    displayScale: scales.length > 0 ? Math.max(...scales) : undefined,
    canStartSystem: staves.every((bar) => bar.canStartSystem),
    textStaves: [...staves.keys()].filter((staff) => mayNeedRoom(staves[staff]!, staff === 0)),
  };
}

/** Staff spaces for each unit of a bar's weight: about 3 for a quarter note. */
const USUAL_DENSITY = 0.1;

type StackInput = Pick<LayoutInput, "measurements" | "staffKinds" | "metrics">;

/** The bar whose end is seen where a shown bar ends. */
const closingStack = ({ stacks, multiRest }: LayoutInput, bar: number): BarStack =>
  stacks[closingBar(multiRest, bar)]!;

/** What a bar needs on top when it closes a system. */
export const barCourtesyWidth = (input: LayoutInput, bar: number): number =>
  closingStack(input, bar).courtesyWidth;

/**
 * The least width of a bar on all staves, in staff spaces, wherever it stands: that of its notes, or more where its
 * texts would touch those of the next bar. There is none (null) after the last bar of a system.
 */
export function barBodyWidth(
  input: LayoutInput,
  bar: number,
  nextBar: number | null = closingBar(input.multiRest, bar) + 1,
): number {
  const { stacks, multiRest, metrics } = input;
  const { staves, textStaves, width, leftPad } = stacks[bar]!;
  const next = nextBar === null ? undefined : stacks[nextBar];
  let room = width;
  for (const staff of textStaves) {
    room = Math.max(room, textRoom(staves[staff]!, staff === 0, next?.staves[staff]));
  }
  if (multiRest.groupOf[bar]?.startBar !== bar) return room;
  return Math.max(room, multiRestBodyWidth(leftPad, closingStack(input, bar).rightPad, metrics));
}

/** The bars of a system that are drawn: a multi-bar rest shows its first only. */
export function shownBars(input: Pick<LayoutInput, "multiRest">, plan: SystemPlan): readonly number[] {
  const bars: number[] = [];
  for (let bar = plan.firstBar; bar <= plan.lastBar; bar += 1) {
    if (!isHiddenByMultiRest(input.multiRest, bar)) bars.push(bar);
  }
  return bars;
}

export interface BarShare {
  readonly bar: number;
  /** Staff spaces from the left end of the staves. */
  readonly x: number;
  readonly width: number;
}

interface SharedWidth {
  readonly shares: readonly BarShare[];
  /** Bars whose stored display scale could not be kept. */
  readonly unhonoredDisplayScaleBars: readonly number[];
}

const NO_BARS: readonly number[] = Object.freeze([]);

/** Shares that give each bar its stored part of the whole width; undefined unless every bar has a sound one. */
function manualWeights(
  scales: readonly (number | undefined)[],
  bodies: readonly number[],
  target: number,
): number[] | undefined {
  const sound = scales.filter((scale) => scale !== undefined && Number.isFinite(scale) && scale > 0);
  const sum = sound.reduce<number>((total, scale) => total + scale!, 0);
  if (scales.length === 0 || sound.length < scales.length || !(sum > 0)) return undefined;
  return scales.map((scale, index) => Math.max(0, (target * scale!) / sum - bodies[index]!));
}

/**
 * The part of their notes' room that the bars of an over-full system give up so that it ends at the margin. The
 * endless system has no margin.
 */
function squeezeOf(input: LayoutInput, contents: readonly number[], missing: number): number {
  const content = contents.reduce((sum, width) => sum + width, 0);
  return input.horizontal || missing <= 0 || content <= 0 ? 0 : Math.min(1, missing / content);
}

/**
 * What the bars of a system take before its spare width is divided: more than their least where their notes need it,
 * first to stand bearably, then evenly.
 */
function bodyWidths(input: LayoutInput, bars: readonly number[], available: number): readonly number[] {
  const least = bars.map((bar, index) => barBodyWidth(input, bar, bars[index + 1] ?? null));
  const stacks = bars.map((bar) => input.stacks[bar]!);
  const room = input.horizontal ? Number.POSITIVE_INFINITY : available;
  const bearable = widened(
    least,
    stacks.map((stack) => stack.bearableWidth),
    room,
  );
  return widened(
    bearable,
    stacks.map((stack) => stack.evenWidth),
    room,
  );
}

/** Widens bars to the widths that they want. Where that is too much, each gets the same for it. */
function widened(widths: readonly number[], wanted: readonly number[], available: number): readonly number[] {
  const needs = widths.map((width, index) => Math.max(0, wanted[index]! - width));
  let free = Math.max(0, available - widths.reduce((sum, width) => sum + width, 0));
  let most = 0;
  for (const [index, need] of needs.toSorted((a, b) => a - b).entries()) {
    most = Math.min(need, free / (needs.length - index));
    if (most < need) break;
    free -= need;
  }
  return widths.map((width, index) => width + Math.min(needs[index]!, most));
}

/**
 * The width of a song's last line. Where a few bars would stand far apart, and jump with each one that is added, the
 * line ends with them.
 */
export function lastLineWidth(
  input: LayoutInput,
  bars: readonly number[],
  available: number,
  lead: number,
  courtesy: number,
): number {
  const wished = bars.reduce((sum, bar, index) => {
    const body = barBodyWidth(input, bar, bars[index + 1] ?? null);
    return sum + Math.max(body, input.stacks[bar]!.wishedWidth);
  }, lead + courtesy);
  const loose = LOOSEST * wished;
  return loose < RAGGED * available ? loose : available;
}

/** How loosely the bars of a short line may stand, by what they wish for. */
const LOOSEST = 1.3;

/** A line that fills less than this part of the width stays short. */
const RAGGED = 0.7;

/** Divides a system's width among its bars, in staff spaces. */
export function shareWidth(
  input: LayoutInput,
  bars: readonly number[],
  available: number,
  lead: number,
  courtesy: number,
): SharedWidth {
  const widths = bodyWidths(input, bars, available - lead - courtesy);
  const bodies = widths.map(
    (width, index) => width + (index === 0 ? lead : 0) + (index === bars.length - 1 ? courtesy : 0),
  );
  const natural = bodies.reduce((sum, body) => sum + body, 0);
  const target = input.horizontal ? Math.max(natural, available) : available;
  const spare = Math.max(0, target - natural);
  const contents = bars.map((bar, index) =>
    Math.max(0, widths[index]! - input.stacks[bar]!.leftPad - closingStack(input, bar).rightPad),
  );
  const squeeze = squeezeOf(input, contents, natural - target);

  const scales = bars.map((bar) => input.stacks[bar]!.displayScale);
  const manual = manualWeights(scales, bodies, target);
  const weights = manual ?? bars.map((bar) => input.stacks[bar]!.weight);
  const weightSum = weights.reduce((sum, weight) => sum + weight, 0);

  let cursor = 0;
  const shares = bars.map((bar, index) => {
    const part = weightSum > 0 ? weights[index]! / weightSum : 1 / bars.length;
    const width = bodies[index]! - contents[index]! * squeeze + spare * part;
    const share = { bar, x: cursor, width };
    cursor += width;
    return share;
  });
  const unhonored = manual ? NO_BARS : bars.filter((_, index) => scales[index] !== undefined);
  return { shares, unhonoredDisplayScaleBars: unhonored.length > 0 ? unhonored : NO_BARS };
}
