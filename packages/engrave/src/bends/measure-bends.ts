import {
  type BarModel,
  type BeatModel,
  beatStarts,
  graceStepsOf,
  isStringNote,
  type VoiceModel,
} from "@quavrelle/model";
import { glyphMetrics } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import type {
  BendCarry,
  BendEntry,
  BendFrame,
  BendGraph,
  BendGroup,
  BendGroupLayout,
  BendLabelSlot,
  BendPath,
  WhammyGraph,
} from "../types/bends.ts";
import { type BeamGroup, type StaffBeat, staffBeatKey, staffBeatsByKey } from "../types/measured.ts";
import { advanceBendCarryBeat, carriedWhammyOf, EMPTY_BEND_CARRY, isBent } from "./carry.ts";
import {
  bendInkTop,
  bendRender,
  headBendFrame,
  solveBendPath,
  tabBendFrame,
  whammyGraphExtent,
  whammyPointsOf,
} from "./shapes.ts";

/**
 * The bends and whammies of a bar in the order of its voices, beats and strings: those of grace notes before
 * those of their beat, and its whammy last.
 */
export function measureBarBends(bar: BarModel, options: BendOptions): readonly BendEntry[] {
  const entries = bar.voices.flatMap((voice, voiceIndex) =>
    voice.beats.some(isBent) ? measureVoiceBends(voice, voiceIndex, options) : NO_BENDS,
  );
  return entries.length > 0 ? entries : NO_BENDS;
}

interface BendOptions {
  /** Slashes show no pitch, and nothing that bends it. */
  readonly drawsBends: boolean;
  /** Tablature draws bends between fixed offsets, whatever their points. */
  readonly normalizeOffsets: boolean;
  readonly drawsWhammy: boolean;
  readonly carry: BendCarry | undefined;
}

/** Shared by every bar without bends. */
const NO_BENDS: readonly BendEntry[] = Object.freeze([]);

function measureVoiceBends(
  voice: VoiceModel,
  voiceIndex: number,
  options: BendOptions,
): readonly BendEntry[] {
  const { drawsBends, normalizeOffsets } = options;
  const hasWhammy = options.drawsWhammy && voice.beats.some((beat) => beat.whammy);
  let carry = options.carry ?? EMPTY_BEND_CARRY;
  return voice.beats.flatMap((beat, beatIndex) => {
    const enter = beat.grace ? 0 : carriedWhammyOf(carry, voiceIndex);
    if (hasWhammy) carry = advanceBendCarryBeat(carry, voiceIndex, beat);
    if (beat.isRest) return [];
    const place = { voiceIndex, beatIndex };
    const entries: BendEntry[] = [];
    if (drawsBends) {
      for (const [graceIndex, notes] of graceStepsOf(beat.grace).entries()) {
        entries.push(...stepBends(notes, { ...place, graceIndex }, normalizeOffsets));
      }
      entries.push(...stepBends(beat.notes, { ...place, graceIndex: undefined }, normalizeOffsets));
    }
    const points = hasWhammy ? whammyPointsOf(beat) : undefined;
    if (points) {
      const next = whammyNextOf(voice, beatIndex);
      entries.push({ kind: "whammy", ...place, points, enter, next, afterGrace: beat.grace !== undefined });
    }
    return entries;
  });
}

/** The bent notes struck together, from the highest string down. */
function stepBends(
  notes: BeatModel["notes"],
  place: Pick<BendGraph, "voiceIndex" | "beatIndex" | "graceIndex">,
  normalizeOffsets: boolean,
): readonly BendGraph[] {
  if (!notes.some((note) => note.bend)) return [];
  const strings = notes.filter(isStringNote).sort((a, b) => a.string - b.string);
  return strings.flatMap(({ string, bend, tiedToPrevious }) => {
    const render = bend && bendRender(bend, tiedToPrevious === true, normalizeOffsets);
    return render
      ? [{ kind: "bend" as const, ...place, string, ...render, topString: strings[0]!.string }]
      : [];
  });
}

/** What follows a whammy in its voice. */
function whammyNextOf({ beats }: VoiceModel, beatIndex: number): WhammyGraph["next"] {
  const next = beats[beatIndex + 1];
  if (!next) return undefined;
  return next.grace || !whammyPointsOf(next) ? "plain" : "whammy";
}

/** How far the bends of a tablature bar rise above its top line, labels included; 0 without bends. */
export function bendReach(entries: readonly BendEntry[], lineCount: number, metrics: EngraveMetrics): number {
  if (entries.length === 0) return 0;
  const tops = groupBends(bendsOf(entries)).map((group) =>
    groupTop(tabBendGroupLayout(group, lineCount, metrics), metrics),
  );
  return -Math.min(0, ...tops);
}

/** The tops of the bends on a staff with noteheads, by `staffBeatKey`, in staff spaces below the top line. */
export function headBendTops(
  entries: readonly BendEntry[],
  staffBeats: readonly StaffBeat[],
  metrics: EngraveMetrics,
): ReadonlyMap<string, number> {
  if (entries.length === 0) return NO_TOPS;
  const beats = staffBeatsByKey(staffBeats);
  const keyOf = ({ voiceIndex, beatIndex, graceIndex }: BendGraph) =>
    staffBeatKey(voiceIndex, beatIndex, graceIndex !== undefined, graceIndex);
  const topOf = (bend: BendGraph) => {
    const head = beats.get(keyOf(bend))?.heads.find(({ string }) => string === bend.string);
    return head && head.steps / 2 + glyphMetrics(head.glyph).bbox.y0;
  };
  const tops = new Map<string, number>();
  for (const group of groupBends(bendsOf(entries).filter((bend) => topOf(bend) !== undefined))) {
    const key = keyOf(group.leader);
    const highest = highestHeadTop(beats.get(key)!.heads);
    const top = groupTop(headBendGroupLayout(group, topOf, highest, metrics), metrics);
    tops.set(key, Math.min(top, tops.get(key) ?? top));
  }
  return tops;
}

const NO_TOPS: ReadonlyMap<string, number> = new Map();

/**
 * The same, where every beat under a beam has the highest bend of all voices that the beam passes: no beam may run
 * through the arrow or value of another voice.
 */
export function bendTopsUnderBeams(
  tops: ReadonlyMap<string, number>,
  bar: BarModel,
  beams: readonly BeamGroup[],
): ReadonlyMap<string, number> {
  if (tops.size === 0 || bar.voices.length < 2) return tops;
  const bends = bar.voices.flatMap((voice, voiceIndex) => {
    const starts = beatStarts(voice);
    return voice.beats.flatMap((_, beatIndex) => {
      const top = tops.get(staffBeatKey(voiceIndex, beatIndex));
      return top === undefined ? [] : [{ tick: starts[beatIndex]!, top }];
    });
  });
  const all = new Map(tops);
  for (const { beats } of beams) {
    const passed = bends.filter(({ tick }) => tick >= beats[0]!.tick && tick < beats.at(-1)!.tick);
    if (passed.length === 0) continue;
    const highest = Math.min(...passed.map(({ top }) => top));
    for (const { voiceIndex, beatIndex } of beats) {
      const key = staffBeatKey(voiceIndex, beatIndex);
      all.set(key, Math.min(highest, tops.get(key) ?? highest));
    }
  }
  return all;
}

/** How far whammy graphs go below and above their zero line, which has a band on each side. */
export function whammyReach(
  entries: readonly BendEntry[],
  metrics: EngraveMetrics,
): { readonly dip: number; readonly rise: number } {
  const reach = { dip: 0, rise: 0 };
  for (const entry of entries) {
    if (entry.kind !== "whammy") continue;
    const { dip, rise } = whammyGraphExtent(entry, metrics);
    reach.dip = Math.max(reach.dip, metrics.bendStaffPadding + dip);
    // The zero line's own ink: a band without height would stand on top of whatever other bars reach up to.
    reach.rise = Math.max(reach.rise, rise, metrics.bendLineThickness / 2);
  }
  return reach;
}

const bendsOf = (entries: readonly BendEntry[]) => entries.filter((entry) => entry.kind === "bend");

/** The top of bends that are drawn as one, labels included. */
const groupTop = ({ shared, slots }: BendGroupLayout, metrics: EngraveMetrics): number =>
  Math.min(bendInkTop(shared, metrics), ...slots.map((slot) => slotTop(slot, metrics)));

/** The top of a stack of values. */
function slotTop({ baseY, values }: BendLabelSlot, metrics: EngraveMetrics): number {
  const stack = metrics.effectTextSize * (1 + (values.length - 1) * LABEL_LINE);
  return baseY - metrics.bendLabelPadding - stack;
}

/** Distance between the values of a stack, in text sizes. */
export const LABEL_LINE = 1.2;

/*
 * The bends of one beat that move alike share one curve above the staff: it follows the widest of them, and the
 * others only start at their own string.
 */

export function groupBends(bends: readonly BendGraph[]): readonly BendGroup[] {
  const groups = new Map<string, BendGraph[]>();
  for (const bend of bends) {
    const key = `${bend.voiceIndex}:${bend.beatIndex}:${bend.graceIndex ?? ""}:${shapeOf(bend)}`;
    const members = groups.get(key);
    if (members) members.push(bend);
    else groups.set(key, [bend]);
  }
  return [...groups.values()].map((members) => ({
    members,
    leader: members.reduce((leader, bend) => (leads(bend, leader) ? bend : leader)),
  }));
}

/** Equal for bends that can share a curve: the same points, rising and falling alike. */
function shapeOf({ points, rise }: BendGraph): string {
  const places = points.map(({ offset, value }) => `${offset}${value === 0 ? "z" : "v"}`);
  const steps = points
    .slice(1)
    .map(({ value }, index) => {
      const change = value - points[index]!.value;
      return change === 0 ? "=" : change > 0 ? "+" : "-";
    })
    .join("");
  return `${rise ? "r" : ""}|${places.join(",")}|${steps}`;
}

const leads = (a: BendGraph, b: BendGraph): boolean =>
  maxValueOf(a) > maxValueOf(b) || (maxValueOf(a) === maxValueOf(b) && a.string < b.string);

const maxValueOf = ({ points }: BendGraph): number => Math.max(...points.map(({ value }) => value));

export const tabBendGroupLayout = (
  group: BendGroup,
  lineCount: number,
  metrics: EngraveMetrics,
): BendGroupLayout => bendGroupLayout(group, (bend) => tabBendFrame(bend, lineCount, metrics), metrics);

/** The top of a chord's highest head, in staff spaces below the top line. */
export const highestHeadTop = (heads: StaffBeat["heads"]): number =>
  Math.min(...heads.map(({ glyph, steps }) => steps / 2 + glyphMetrics(glyph).bbox.y0));

/**
 * The same on a staff with noteheads. `topOf` gives the top of a bent head and `highest` that of all heads struck with
 * it, in staff spaces below the top line.
 */
export function headBendGroupLayout(
  group: BendGroup,
  topOf: (bend: BendGraph) => number | undefined,
  highest: number,
  metrics: EngraveMetrics,
): BendGroupLayout {
  const tops = new Map(group.members.map((bend) => [bend, topOf(bend) ?? 0]));
  return bendGroupLayout(group, (bend) => headBendFrame(tops.get(bend)!, highest), metrics);
}

function bendGroupLayout(
  group: BendGroup,
  frameOf: (bend: BendGraph) => BendFrame,
  metrics: EngraveMetrics,
): BendGroupLayout {
  const { members, leader } = group;
  const frames = members.map(frameOf);
  const frame = {
    ...frameOf(leader),
    zeroStart: Math.min(...frames.map(({ zeroStart }) => zeroStart)),
    riseStart: Math.min(...frames.map(({ riseStart }) => riseStart)),
  };
  const shared = solveBendPath(leader.points, leader.rise, frame, metrics);
  const paths = new Map<BendGraph, BendPath>();
  members.forEach((bend, index) => {
    const startsAtString = bend.points[0]!.value === 0 && !bend.rise;
    const ys = startsAtString ? [frames[index]!.zeroStart, ...shared.ys.slice(1)] : shared.ys;
    paths.set(bend, { ys, riseFrom: shared.riseFrom });
  });
  return { paths, shared, slots: labelSlots(group, shared) };
}

/** Where the leader changes its value, with the one that all reach there, or that of each string, the lowest first. */
function labelSlots({ members, leader }: BendGroup, { ys, riseFrom }: BendPath): readonly BendLabelSlot[] {
  const slots: BendLabelSlot[] = [];
  let from = riseFrom === undefined ? undefined : { value: 0, y: riseFrom };
  const upwards = [...members].sort((a, b) => b.string - a.string);
  leader.points.forEach(({ value }, toIndex) => {
    const y = ys[toIndex]!;
    if (from && value !== from.value) {
      const values = upwards.map(({ points }) => points[toIndex]!.value).filter((own) => own !== 0);
      const isShared = values.every((own) => own === values[0]);
      slots.push({
        toIndex,
        baseY: value > from.value ? y : from.y,
        values: isShared ? values.slice(0, 1) : values,
      });
    }
    from = { value, y };
  });
  return slots;
}
