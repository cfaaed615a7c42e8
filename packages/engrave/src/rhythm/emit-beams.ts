import { durationTicks, type StemDirection } from "@quavrelle/model";
import type { Point, Primitive } from "@quavrelle/paint";
import { point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeamGroup } from "../types/rhythm.ts";

/** The outer edge of a beam, on which its stems end. Pixels. */
interface BeamLine {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

export const levelLine = (y: number): BeamLine => ({ x1: 0, y1: y, x2: 0, y2: y });

export function lineYAt({ x1, y1, x2, y2 }: BeamLine, x: number): number {
  return x1 === x2 ? y1 : y1 + ((y2 - y1) * (x - x1)) / (x2 - x1);
}

/** By beat of a group; undefined for a beat that was not drawn. */
type BeatXs = readonly (number | undefined)[];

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

/** A piece of one beam level. */
interface LevelRun {
  readonly left: number;
  right: number;
  /** Indexes in the group of its first and last beat. */
  readonly firstIndex: number;
  lastIndex: number;
  /** The beam was broken on purpose before or after the run. */
  readonly brokenBefore: boolean;
  brokenAfter: boolean;
}

/** The runs of neighbouring beats that have a beam at the level; 0 is the outermost. */
function levelRuns(group: BeamGroup, level: number, xs: BeatXs): readonly LevelRun[] {
  const runs: LevelRun[] = [];
  group.beats.forEach((beat, index) => {
    const x = xs[index];
    if (beat.beamCount <= level || x === undefined) return;
    const previous = group.beats[index - 1];
    const isBroken =
      level > 0 && previous?.beamCount === level + 1 && group.secondaryBreaks.includes(previous.beatIndex);
    const run = runs.at(-1);
    const follows = run?.lastIndex === index - 1;
    if (run && follows && !isBroken) {
      run.right = x;
      run.lastIndex = index;
      return;
    }
    if (run && follows) run.brokenAfter = true;
    runs.push({
      left: x,
      right: x,
      firstIndex: index,
      lastIndex: index,
      brokenBefore: isBroken,
      brokenAfter: false,
    });
  });
  return runs;
}

const EIGHTH_TICKS = durationTicks("eighth");

/**
 * Whether the stub of a lone note points to the beat before it: where it ends the group, where its beam was broken
 * from the next one, and where it fills up a beat that the one before began, as after a dotted eighth.
 */
function pointsBack({ beats }: BeamGroup, level: number, run: LevelRun): boolean {
  const { firstIndex, brokenBefore, brokenAfter } = run;
  if (firstIndex === beats.length - 1) return true;
  if (firstIndex === 0 || brokenBefore) return false;
  const pair = EIGHTH_TICKS / 2 ** (level - 1);
  return brokenAfter || beats[firstIndex]!.tick % pair >= pair / 2;
}

/** The beams of a group, level by level from the stem tips towards the heads. */
export function emitBeams(
  group: BeamGroup,
  xs: BeatXs,
  beam: BeamLine,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const inwards = group.direction === "up" ? px : -px;
  const thickness = inwards * metrics.beamThickness;
  const pitch = inwards * (metrics.beamThickness + metrics.beamSpacing);
  const stub = metrics.brokenBeamLength * px;
  const primitives: Primitive[] = [];
  const addPiece = (level: number, x1: number, x2: number) => {
    const y1 = lineYAt(beam, x1) + level * pitch;
    const y2 = lineYAt(beam, x2) + level * pitch;
    const points = [point(x1, y1), point(x2, y2), point(x2, y2 + thickness), point(x1, y1 + thickness)];
    primitives.push({ kind: "path", role: "main", points, mode: "fill", thickness: 0 });
  };

  let levels = 0;
  for (const beat of group.beats) levels = Math.max(levels, beat.beamCount);
  for (let level = 0; level < levels; level += 1) {
    for (const run of levelRuns(group, level, xs)) {
      const { left, right } = run;
      if (run.firstIndex !== run.lastIndex) addPiece(level, left, right);
      else if (pointsBack(group, level, run)) addPiece(level, left - stub, left);
      else addPiece(level, right, right + stub);
    }
  }
  return primitives;
}
