import { durationTicks, type NoteValue, type StemDirection } from "@quavrelle/model";
import { glyphMetrics, type Primitive } from "@quavrelle/paint";
import { emitDotRow } from "../bar/cells.ts";
import { glyph, line, point } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeatLookup, BeatPlace } from "../places.ts";
import type { StaffKind } from "../types/context.ts";
import { type BeamGroup, type StemEntry, type StemPlan, staffBeatKey } from "../types/measured.ts";
import { beamCount } from "./beams.ts";
import { type BeamLine, type BeatXs, flagGlyph, lineYAt, resolveBeamLine } from "./stems.ts";

/** Stems, flags and beams of a staff bar. */
export function emitStems(context: StemContext): readonly Primitive[] {
  const { metrics, pxPerSpace: px, plan, staffTop } = context;
  const primitives: Primitive[] = [];
  const stems = context.beams.map(({ beats }) =>
    beats.map(({ voiceIndex, beatIndex }) => context.placeOf(voiceIndex, beatIndex)?.stem),
  );
  // The stems of a tablature stand in one row, where a flag would cross out the beam of another voice.
  const beamedXs = new Set(plan ? [] : stems.filter((xs) => xs.length > 1).flat());
  for (const [groupIndex, group] of context.beams.entries()) {
    const { direction, beats } = group;
    const xs = stems[groupIndex]!;
    const level = tipYOf(context, direction, groupIndex);
    const tips = (plan?.candidates[groupIndex] ?? []).map((tip) =>
      tip === undefined ? undefined : staffTop + tip * px,
    );
    const beam = resolveBeamLine(direction, xs, tips, metrics.beamMaxSlope * px) ?? levelLine(level);
    beats.forEach((beat, index) => {
      const x = xs[index];
      if (x === undefined) return;
      const foot = anchorY(context, direction, beat);
      const tip = lineYAt(beam, x);
      const end = beat.isShort ? foot + (metrics.stemLength / 2) * px : tip;
      primitives.push(line(x, foot, x, end, metrics.stemThickness * px));
      const flag = beats.length === 1 && !beamedXs.has(x) ? flagGlyph(beat.beamCount, direction) : undefined;
      if (flag) primitives.push(glyph(flag, x, level, px));
      const dots = context.dotsOf?.(beat.voiceIndex, beat.beatIndex) ?? 0;
      const besideX = x + ((flag ? glyphMetrics(flag).bbox.x1 : 0) + metrics.augmentationDotGap) * px;
      primitives.push(...emitDotRow(dots, besideX, foot + DOT_DEPTH * px, metrics, px));
    });
    if (beats.length > 1) primitives.push(...emitBeams(group, xs, beam, metrics, px));
  }
  return primitives;
}

/** From where to where the stems under a tablature reach. */
export const tabStemSpanLookup =
  (
    beams: readonly BeamGroup[],
    foot: number,
    metrics: EngraveMetrics,
    px: number,
  ): BeatLookup<{ readonly foot: number; readonly tip: number; readonly isShort: boolean }> =>
  (voiceIndex, beatIndex) => {
    const stem = beams
      .flatMap(({ beats }) => beats)
      .find((beat) => beat.voiceIndex === voiceIndex && beat.beatIndex === beatIndex);
    const isShort = stem?.isShort === true;
    return stem && { foot, tip: foot + (metrics.stemLength / (isShort ? 2 : 1)) * px, isShort };
  };

/** From the beginning of a stem to its dots, in staff spaces. Four beams leave little more free. */
const DOT_DEPTH = 0.6;

/** Pixels from the system's top. */
interface StemContext {
  readonly beams: readonly BeamGroup[];
  readonly plan: StemPlan | null;
  readonly placeOf: BeatLookup<Pick<BeatPlace, "stem">>;
  /** The dots that a stem has beside it. No lookup at all where none has. */
  readonly dotsOf: BeatLookup<number> | undefined;
  readonly staffTop: number;
  /** Where stems that point down begin: below the frets on tablature. */
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** On tablature only the first two voices show their rhythm, and rhythm slashes are those of the first. */
export function visibleVoices<Group extends { readonly voiceIndex: number }>(
  groups: readonly Group[],
  kind: StaffKind,
): readonly Group[] {
  if (kind !== "tab" && kind !== "slash") return groups;
  const shown = kind === "tab" ? 2 : 1;
  return groups.filter((group) => group.voiceIndex < shown);
}

function tipYOf(context: StemContext, direction: StemDirection, groupIndex: number): number {
  const { plan, staffTop, staffBottom, metrics, pxPerSpace: px } = context;
  const tip = plan?.tips[groupIndex];
  if (tip !== undefined) return staffTop + tip * px;
  return direction === "up" ? staffTop - metrics.stemLength * px : staffBottom + metrics.stemLength * px;
}

/** Where a stem begins: at its head, or at the staff's edge without a plan. */
function anchorY(context: StemContext, direction: StemDirection, beat: StemEntry): number {
  const foot = context.plan?.feet.get(staffBeatKey(beat.voiceIndex, beat.beatIndex));
  if (foot !== undefined) return context.staffTop + foot * context.pxPerSpace;
  return direction === "up" ? context.staffTop : context.staffBottom;
}

/** The beams of a group, level by level from the stem tips towards the heads. */
function emitBeams(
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

const levelLine = (y: number): BeamLine => ({ x1: 0, y1: y, x2: 0, y2: y });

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

/**
 * Whether the stub of a lone note points to the beat before it: where it ends the group, where its beam was broken
 * from the next one, and where it fills up a beat that the one before began, as after a dotted eighth.
 */
function pointsBack({ beats }: BeamGroup, level: number, run: LevelRun): boolean {
  const { firstIndex, brokenBefore, brokenAfter } = run;
  if (firstIndex === beats.length - 1) return true;
  if (firstIndex === 0 || brokenBefore) return false;
  const pair = EIGHTH_TICKS / 2 ** (level - 1);
  const { tick, writtenTick = tick } = beats[firstIndex]!;
  return brokenAfter || writtenTick % pair >= pair / 2;
}

const EIGHTH_TICKS = durationTicks("eighth");

/** The stem and flag of a grace note. */
export function emitGraceStem(request: GraceStemRequest): readonly Primitive[] {
  const { x, direction, duration, heads, metrics, pxPerSpace: px } = request;
  const isUp = direction === "up";
  const edge = isUp ? request.staffTop : request.staffBottom;
  const tip = (heads?.far ?? edge) + (isUp ? -1 : 1) * metrics.stemLength * px;
  const flag = flagGlyph(beamCount(duration), direction);
  return [
    line(x, heads?.foot ?? edge, x, tip, metrics.stemThickness * px),
    ...(flag ? [glyph(flag, x, tip, px)] : []),
    ...(request.isCrossed && beamCount(duration) > 0 ? [emitSlash(direction, x, tip, px)] : []),
  ];
}

/** The stroke through the stem and flag of an acciaccatura. */
const emitSlash = (direction: StemDirection, x: number, tip: number, px: number): Primitive =>
  direction === "up"
    ? glyph("graceNoteSlashStemUp", x - 0.644 * px, tip + 2.456 * px, px)
    : glyph("graceNoteSlashStemDown", x - 0.596 * px, tip - 2.168 * px, px);

interface GraceStemRequest {
  readonly x: number;
  readonly direction: StemDirection;
  readonly duration: NoteValue;
  readonly isCrossed: boolean;
  /** Y of the head where the stem begins and of the one it passes last; undefined on tablature. */
  readonly heads: { readonly foot: number; readonly far: number } | undefined;
  readonly staffTop: number;
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  /** Already scaled for grace notes. */
  readonly pxPerSpace: number;
}
