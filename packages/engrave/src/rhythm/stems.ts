import {
  automaticStem,
  type BarModel,
  type BeatModel,
  beatStarts,
  type StemDirection,
  type StepRange,
} from "@quavrelle/model";
import { type GlyphName, glyphMetrics, type Point } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import {
  type BeamEdge,
  type BeamGroup,
  type StaffBeat,
  type StemAuto,
  type StemPlan,
  type StemSource,
  staffBeatKey,
} from "../types/measured.ts";

/**
 * Where the stems of every beam group begin and end. Every stem reaches the middle line at least, and beams keep off
 * the bends of their notes and off the notes of other voices.
 */
export function buildStemPlan(
  groups: readonly BeamGroup[],
  staffBeats: readonly StaffBeat[],
  lineCount: number,
  metrics: EngraveMetrics,
  { bendTops, passedHeads }: BeamObstacles = NO_OBSTACLES,
): StemPlan {
  const middle = Math.max(0, lineCount - 1) / 2;
  const headsOf = new Map<string, StaffBeat["heads"]>();
  for (const { voiceIndex, beatIndex, isGrace, heads } of staffBeats) {
    if (!isGrace && heads.length > 0) headsOf.set(staffBeatKey(voiceIndex, beatIndex), heads);
  }
  const tips: number[] = [];
  const extents: number[] = [];
  const candidates: (number | undefined)[][] = [];
  const feet = new Map<string, number>();

  for (const [index, group] of groups.entries()) {
    const outwards = group.direction === "up" ? -1 : 1;
    const furthest = group.direction === "up" ? Math.min : Math.max;
    const length = stemLengthOf(group, metrics);
    const beams = beamsThickness(group, metrics);
    const free = group.beats.map((beat) => {
      const key = staffBeatKey(beat.voiceIndex, beat.beatIndex);
      const heads = headsOf.get(key);
      if (!heads) return undefined;
      const lines = heads.map((head) => head.steps / 2);
      const highest = Math.min(...lines);
      const lowest = Math.max(...lines);
      const foot = group.direction === "up" ? lowest : highest;
      feet.set(key, foot + stemStart(heads[0]!.glyph));
      const tip = furthest(middle, (group.direction === "up" ? highest : lowest) + outwards * length);
      const bendTop = beams > 0 && group.direction === "up" ? bendTops.get(key) : undefined;
      return bendTop === undefined
        ? tip
        : Math.min(tip, bendTop - metrics.beamSpacing - beams - metrics.beamMaxSlope);
    });
    const nearest = free.reduce<number>((most, candidate) => furthest(most, candidate ?? most), middle);
    const height = beams + slopeAllowance(free, metrics);
    const shift = outwards * passHeads(outwards * nearest, height, outwards, passedHeads[index] ?? []);
    const own = free.map((candidate) => (candidate === undefined ? undefined : candidate + shift));
    const tip = nearest + shift;
    candidates.push(own);
    tips.push(tip);
    extents.push(tip + outwards * slopeAllowance(own, metrics));
  }
  return { tips, extents, candidates, feet };
}

/** How much further out beams of that height must stand so that they hide none of the heads. */
function passHeads(tip: number, height: number, outwards: 1 | -1, lines: readonly number[]): number {
  const half = 0.5 + HEAD_GAP;
  let end = tip;
  for (const head of lines.map((line) => outwards * line).sort((a, b) => a - b)) {
    if (head - half < end && head + half > end - height) end = head + half + height;
  }
  return end - tip;
}

/** Between a beam and the heads that it passes, in staff spaces. */
const HEAD_GAP = 0.25;

/** What beams must not cover. */
interface BeamObstacles {
  /** By `staffBeatKey`, in staff spaces below the top line. */
  readonly bendTops: ReadonlyMap<string, number>;
  /** By the index of the group, the lines of `headsUnderBeams`. */
  readonly passedHeads: readonly (readonly number[])[];
}

const NO_OBSTACLES: BeamObstacles = { bendTops: new Map(), passedHeads: [] };

/** The lines on which other voices have heads between the first and the last note of each beam. */
export function headsUnderBeams(
  { voices }: BarModel,
  groups: readonly BeamGroup[],
  staffBeats: readonly StaffBeat[],
): BeamObstacles["passedHeads"] {
  if (voices.length < 2) return NO_OBSTACLES.passedHeads;
  const starts = voices.map(beatStarts);
  return groups.map(({ voiceIndex, beats }) => {
    if (beats.length < 2) return [];
    const [first, last] = [beats[0]!.tick, beats.at(-1)!.tick];
    return staffBeats.flatMap((beat) => {
      const tick = starts[beat.voiceIndex]![beat.beatIndex]!;
      const isPassed = beat.voiceIndex !== voiceIndex && !beat.isGrace && tick >= first && tick <= last;
      return isPassed ? beat.heads.map(({ steps }) => steps / 2) : [];
    });
  });
}

function stemLengthOf({ beats }: BeamGroup, metrics: EngraveMetrics): number {
  const levels = Math.max(...beats.map((beat) => beat.beamCount));
  const extension =
    beats.length === 1
      ? (FLAG_EXTENSIONS[levels] ?? 0)
      : Math.max(0, levels - USUAL_BEAMS) * (metrics.beamThickness + metrics.beamSpacing);
  return metrics.stemLength + extension;
}

/** What a single note's flag adds to its stem, by the number of flags. */
const FLAG_EXTENSIONS: readonly number[] = [0, -0.04, -0.088, 0.376, 1.172];

/** A usual stem has room for so many beams before they reach the heads. */
const USUAL_BEAMS = 3;

/** How far a beam may leave its level for its slope. */
function slopeAllowance(candidates: readonly (number | undefined)[], metrics: EngraveMetrics): number {
  const tips = candidates.filter((tip) => tip !== undefined);
  return tips.length < 2 ? 0 : Math.min(metrics.beamMaxSlope, Math.abs(tips.at(-1)! - tips[0]!));
}

/** The thickness of all beams of a group; 0 for a note alone. */
function beamsThickness({ beats }: BeamGroup, { beamThickness, beamSpacing }: EngraveMetrics): number {
  const levels = beats.length > 1 ? Math.max(...beats.map((beat) => beat.beamCount)) : 0;
  return levels === 0 ? 0 : beamThickness + (levels - 1) * (beamThickness + beamSpacing);
}

/** Where a stem leaves a head, in staff spaces below its middle: a slash is joined at its upper end. */
const stemStart = (head: GlyphName): number => (SLASHES.has(head) ? glyphMetrics(head).bbox.y0 : 0);

const SLASHES: ReadonlySet<GlyphName> = new Set([
  "noteheadSlashWhiteWhole",
  "noteheadSlashWhiteHalf",
  "noteheadSlashHorizontalEnds",
]);

/** The inner edges of the beams over the rests of a bar, by `staffBeatKey`, wherever their slope takes them. */
export function beamsOverRests(
  bar: BarModel,
  groups: readonly BeamGroup[],
  { tips, extents }: StemPlan,
  metrics: EngraveMetrics,
): ReadonlyMap<string, BeamEdge> {
  const edges = new Map<string, BeamEdge>();
  for (const [index, group] of groups.entries()) {
    const { voiceIndex, direction, beats } = group;
    const { beats: all } = bar.voices[voiceIndex]!;
    const thickness = beamsThickness(group, metrics);
    if (thickness === 0) continue;
    const slope = Math.abs(extents[index]! - tips[index]!);
    const y = tips[index]! + (direction === "up" ? 1 : -1) * (slope + thickness);
    for (let beat = beats[0]!.beatIndex + 1; beat < beats.at(-1)!.beatIndex; beat += 1) {
      if (all[beat]!.isRest) edges.set(staffBeatKey(voiceIndex, beat), { direction, y });
    }
  }
  return edges;
}

/**
 * Which way the stems of a group of beats point: as the staff, the user or the imported file says; else away
 * from the other voices, or towards the middle line. "down" on tablature.
 */
export function resolveStemDirection(
  beats: readonly BeatModel[],
  voiceIndex: number,
  voiceCount: number,
  auto: StemAuto | undefined,
): StemDirection {
  if (!auto) return "down";
  const automatic = (range: StepRange | undefined) =>
    automaticStem(voiceIndex, voiceCount, range, auto.middleSteps);
  const chosen = auto.forcedDirection ?? beats.find((beat) => beat.beamDirection)?.beamDirection;
  if (chosen) return chosen;
  // A file names it only for those that wouldn't point there by themselves. When others wouldn't either, they have moved.
  const imported = beats.find((beat) => beat.computedBeamDirection)?.computedBeamDirection;
  const holds = auto.ranges.every(
    (range, index) => !range || (beats[index]!.computedBeamDirection ?? automatic(range)) === imported,
  );
  if (imported && holds) return imported;
  const direction = automatic(auto.range);
  return beats.some((beat) => beat.invertBeamDirection) ? OPPOSITE[direction] : direction;
}

/** What the stem rule knows of a group of beats; undefined on tablature, which has no source. */
export function groupStemAuto(
  source: StemSource | undefined,
  voiceIndex: number,
  beatIndexes: readonly number[],
): StemAuto | undefined {
  if (!source) return undefined;
  const ranges = beatIndexes.map((beatIndex) => source.rangeOf(voiceIndex, beatIndex));
  let range: StepRange | undefined;
  for (const own of ranges) {
    if (own && range) range = { min: Math.min(range.min, own.min), max: Math.max(range.max, own.max) };
    else range ??= own;
  }
  return { middleSteps: source.middleSteps, range, ranges, forcedDirection: source.forcedDirection };
}

const OPPOSITE = { up: "down", down: "up" } as const;

export const flagGlyph = (flags: number, direction: StemDirection): GlyphName | undefined =>
  FLAGS[direction][flags];

/** By the number of flags. */
const FLAGS: Readonly<Record<StemDirection, readonly (GlyphName | undefined)[]>> = {
  up: [undefined, "flag8thUp", "flag16thUp", "flag32ndUp", "flag64thUp"],
  down: [undefined, "flag8thDown", "flag16thDown", "flag32ndDown", "flag64thDown"],
};

/** The strokes that cross the stem of a tremolo. */
export const tremoloGlyph = ({ tremoloPicking }: BeatModel): GlyphName | undefined =>
  TREMOLOS.get(tremoloPicking);

const TREMOLOS: ReadonlyMap<unknown, GlyphName> = new Map([
  ["eighth", "tremolo1"],
  ["sixteenth", "tremolo2"],
  ["thirtySecond", "tremolo3"],
]);

/** The outer edge of a beam, on which its stems end. */
export interface BeamLine {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

/**
 * The slope of a beam: from the first beat's own stem tip to the last one's, no steeper than `maxRise`, and so
 * far out that no stem is shorter than its own tip asks for. Undefined when there are no two tips to join.
 */
export function resolveBeamLine(
  direction: StemDirection,
  xs: BeatXs,
  tips: readonly (number | undefined)[],
  maxRise: number,
): BeamLine | undefined {
  const points: Point[] = [];
  xs.forEach((x, index) => {
    const y = tips[index];
    if (x !== undefined && y !== undefined) points.push(point(x, y));
  });
  const first = points[0];
  const last = points.at(-1);
  if (!first || !last || first.x === last.x) return undefined;

  const outermost = direction === "up" ? Math.min : Math.max;
  const inwards = direction === "up" ? maxRise : -maxRise;
  const innermostEnd = outermost(first.y, last.y) + inwards;
  const sloped = {
    x1: first.x,
    y1: outermost(first.y, innermostEnd),
    x2: last.x,
    y2: outermost(last.y, innermostEnd),
  };
  let shift = 0;
  for (const { x, y } of points) shift = outermost(shift, y - lineYAt(sloped, x));
  return { ...sloped, y1: sloped.y1 + shift, y2: sloped.y2 + shift };
}

export function lineYAt({ x1, y1, x2, y2 }: BeamLine, x: number): number {
  return x1 === x2 ? y1 : y1 + ((y2 - y1) * (x - x1)) / (x2 - x1);
}

/** By beat of a group; undefined for a beat that was not drawn. */
export type BeatXs = readonly (number | undefined)[];

/**
 * Where what stands at the end of a beat's stem is clear of flags and beams, in staff spaces below the top line. How a beam
 * slopes is known only once its notes are placed: until then, they stand as their times do.
 */
export function stemEndOf(
  { direction, beats }: BeamGroup,
  beatIndex: number,
  tip: number,
  candidates: readonly (number | undefined)[],
  metrics: EngraveMetrics,
): number {
  const ticks = beats.map(({ tick }) => tick);
  const beam = resolveBeamLine(direction, ticks, candidates, metrics.beamMaxSlope);
  if (beam) {
    const at = beats.findIndex((beat) => beat.beatIndex === beatIndex);
    const tick = ticks[at]!;
    const ys = [ticks[at - 1], ticks[at + 1]].map((next = tick) =>
      lineYAt(beam, tick + (next - tick) * REACH),
    );
    return direction === "up" ? Math.min(...ys) : Math.max(...ys);
  }
  const flags = beats.length === 1 ? flagOverhang(beats[0]!.beamCount, direction) : 0;
  return direction === "up" ? tip - flags : tip + flags;
}

/** Of the way to the next note: so far an accent reaches to each side where notes stand close. */
const REACH = 1 / 3;

/** How far flags reach beyond the tip of their stem, in staff spaces: many of them start outside it. */
export function flagOverhang(flags: number, direction: StemDirection): number {
  const name = flagGlyph(flags, direction);
  if (!name) return 0;
  const { bbox } = glyphMetrics(name);
  return direction === "up" ? -bbox.y0 : bbox.y1;
}
