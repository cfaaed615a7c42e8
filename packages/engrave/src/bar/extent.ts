import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import { tentDirection, whammyHelperStrings } from "../bends/helper-heads.ts";
import { bendReach, whammyReach } from "../bends/measure-bends.ts";
import { joinSameBeats, tabArcReach } from "../links/arcs.ts";
import { besideLines } from "../links/emit-connections.ts";
import { aboveBands, belowBands, raise, widestBands } from "../marks/bands.ts";
import { barNumberBandHeight } from "../marks/bar-number.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { beamCount } from "../rhythm/beams.ts";
import { restSpan } from "../rhythm/rests.ts";
import { flagOverhang } from "../rhythm/stems.ts";
import { tabRhythmOffset } from "../staves.ts";
import type { StaffGeometry } from "../types/context.ts";
import type { VerticalExtent } from "../types/marks.ts";
import {
  type BarLink,
  type BeamGroup,
  type MeasuredBar,
  type StaffBeat,
  type StemPlan,
  staffBeatKey,
  type TickColumn,
} from "../types/measured.ts";
import { headMarks, marksStart, stackMarks } from "./head-marks.ts";

/** The height of every band that the bar needs above and below its staff. */
export function measureVerticalExtent(input: ExtentInput, metrics: EngraveMetrics): VerticalExtent {
  const notes = notesBand(input, metrics);
  const whammy = whammyReach(input.bends, metrics);
  const above = aboveBands({
    notes: notes.above,
    whammyDip: whammy.dip,
    whammyRise: whammy.rise,
    barNumber: barNumberBandHeight(input.repeatCount, input.barNumber, metrics),
  });
  const below = belowBands({ notes: notes.below });
  const { effects, spanners, marks } = input;
  const heights = {
    above: [effects.above, spanners.above].reduce(widestBands, above),
    below: [effects.below, spanners.below].reduce(widestBands, below),
  };
  for (const { side, band, height } of marks.flatMap(({ bands }) => bands)) {
    heights[side] = raise(heights[side], band, height);
  }
  return heights;
}

interface ExtentInput
  extends Pick<
    MeasuredBar,
    "columns" | "beams" | "tuplets" | "repeatCount" | "barNumber" | "effects" | "spanners" | "marks" | "bends"
  > {
  /** Null on tablature. */
  readonly staffReach: Reach | null;
  readonly restReach: Reach;
  /** On either side of the staff. */
  readonly signatureReach: number;
  readonly links: readonly BarLink[];
  readonly lineCount: number;
}

/** How far ink reaches beyond the top and bottom line, in staff spaces; never negative. */
export interface Reach {
  readonly above: number;
  readonly below: number;
}

function notesBand(input: ExtentInput, metrics: EngraveMetrics): Reach {
  const { staffReach, restReach, signatureReach, tuplets } = input;
  const tupletUp = tuplets.some((tuplet) => tuplet.direction === "up") ? tupletReach(metrics) : 0;
  const tupletDown = tuplets.some((tuplet) => tuplet.direction === "down") ? tupletReach(metrics) : 0;
  if (staffReach) {
    return {
      above: Math.max(staffReach.above, restReach.above, signatureReach) + tupletUp,
      below: Math.max(staffReach.below, restReach.below, signatureReach) + tupletDown,
    };
  }
  const stems = tabStemReach(input, metrics);
  return {
    above: Math.max(
      0,
      bendReach(input.bends, input.lineCount, metrics),
      tabArcReach(input.links, input.lineCount, metrics),
      restReach.above,
    ),
    below: Math.max(stems > 0 ? tabRhythmOffset(metrics) + stems + tupletDown : 0, restReach.below),
  };
}

/** Of a tuplet's bracket with its number, beyond the stems. */
const tupletReach = (metrics: EngraveMetrics) => metrics.tupletBracketOffset + metrics.tupletNumberSize;

/** How far down the stems of a tablature reach below their start, with beams and flags; 0 without any. */
function tabStemReach({ beams, tuplets, columns }: ExtentInput, metrics: EngraveMetrics): number {
  let reach = tuplets.length > 0 ? metrics.stemLength + metrics.beamThickness : 0;
  for (const { beats } of beams) {
    const flags = beats.length === 1 ? flagOverhang(beats[0]!.beamCount, "down") : 0;
    reach = Math.max(reach, metrics.stemLength + Math.max(metrics.beamThickness, flags));
  }
  for (const { isGrace, cells } of columns) {
    for (const { frets, duration } of isGrace ? cells : []) {
      const stem = metrics.stemLength + flagOverhang(beamCount(duration), "down");
      if (frets.length > 0) reach = Math.max(reach, stem * metrics.graceScale);
    }
  }
  return reach;
}

/** The reach of rests that were moved clear of notes. */
export function avoidedRestReach(columns: readonly TickColumn[], staff: StaffGeometry): Reach {
  let above = 0;
  let below = 0;
  for (const { cells } of columns) {
    for (const cell of cells) {
      if (!cell.restAvoided) continue;
      const span = restSpan(cell, staff);
      above = Math.max(above, -span.top * staff.lineGap);
      below = Math.max(below, (span.bottom - (staff.lineCount - 1)) * staff.lineGap);
    }
  }
  return { above, below };
}

/** The reach of everything that stands at the notes of a staff with noteheads. */
export function measureStaffReach(
  staffBeats: readonly StaffBeat[],
  beams: readonly BeamGroup[],
  stemPlan: StemPlan,
  lineCount: number,
  /** By `staffBeatKey`. */
  bendTops: ReadonlyMap<string, number>,
  links: readonly BarLink[],
  metrics: EngraveMetrics,
): Reach {
  const ink = noInk();
  for (const top of bendTops.values()) include(ink, top, top);
  includeArcs(ink, links, staffBeats, lineCount, metrics);
  for (const beat of staffBeats) includeBeat(ink, beat, lineCount, metrics);
  for (const [index, beam] of beams.entries()) includeStems(ink, beam, stemPlan.extents[index]!);
  return { above: Math.max(0, -ink.top), below: Math.max(0, ink.bottom - (lineCount - 1)) };
}

/**
 * How far all that belongs to the notes of some columns reaches above the staff, with the brackets that pass over them.
 * Ornaments stand on it.
 */
export function reachOver(
  passed: readonly TickColumn[],
  bar: NotesOfBar,
  staff: StaffGeometry,
  metrics: EngraveMetrics,
): number {
  if (passed.length === 0) return 0;
  const [from, to] = [passed[0]!.tick, passed.at(-1)!.tick];
  const brackets = bar.tuplets.flatMap(({ direction, beats, endTick }) => {
    const start = beats[0]!.tick;
    const isOver = direction === "up" && start <= to && endTick > from;
    return isOver ? [notesReach(bar, start, endTick - 1, staff, metrics) + tupletReach(metrics)] : [];
  });
  return Math.max(notesReach(bar, from, to, staff, metrics), ...brackets);
}

/** How far the notes between two ticks reach above the staff, with the beams and arcs over them. */
function notesReach(
  { columns, staffBeats, beams, stemPlan, connections }: NotesOfBar,
  from: number,
  to: number,
  staff: StaffGeometry,
  metrics: EngraveMetrics,
): number {
  const within = columns.filter(({ tick }) => tick >= from && tick <= to);
  const beats = new Set(within.flatMap(({ cells }) => cells.map(keyOf)));
  const ink = noInk();
  for (const beat of staffBeats) if (beats.has(keyOf(beat))) includeBeat(ink, beat, staff.lineCount, metrics);
  for (const [index, beam] of beams.entries()) {
    const isOver = beam.beats[0]!.tick <= to && beam.beats.at(-1)!.tick >= from;
    if (stemPlan && isOver) includeStems(ink, beam, stemPlan.extents[index]!);
  }
  const isJoined = ({ voiceIndex, from: start, to: end }: BarLink) =>
    [start, end].some((note) => note && beats.has(staffBeatKey(voiceIndex, note.beat)));
  includeArcs(ink, connections.links.filter(isJoined), staffBeats, staff.lineCount, metrics);
  return Math.max(0, -ink.top, avoidedRestReach(within, staff).above);
}

type NotesOfBar = Pick<
  MeasuredBar,
  "columns" | "staffBeats" | "beams" | "stemPlan" | "tuplets" | "connections"
>;

const keyOf = ({ voiceIndex, beatIndex }: Pick<StaffBeat, "voiceIndex" | "beatIndex">) =>
  staffBeatKey(voiceIndex, beatIndex);

/** The highest and lowest ink so far, in staff spaces below the top line. */
interface Ink {
  top: number;
  bottom: number;
}

const noInk = (): Ink => ({ top: Number.POSITIVE_INFINITY, bottom: Number.NEGATIVE_INFINITY });

function include(ink: Ink, top: number, bottom: number): void {
  ink.top = Math.min(ink.top, top);
  ink.bottom = Math.max(ink.bottom, bottom);
}

function includeGlyph(ink: Ink, name: GlyphName, steps: number, scale = 1): void {
  const { bbox } = glyphMetrics(name);
  include(ink, steps / 2 + bbox.y0 * scale, steps / 2 + bbox.y1 * scale);
}

/** The stems of a beam group, by how far they reach, with the flags of a single one. */
function includeStems(ink: Ink, { direction, beats }: BeamGroup, extent: number): void {
  const flags = beats.length === 1 ? flagOverhang(beats[0]!.beamCount, direction) : 0;
  const end = extent + (direction === "up" ? -flags : flags);
  include(ink, end, end);
}

function includeBeat(ink: Ink, beat: StaffBeat, lineCount: number, metrics: EngraveMetrics): void {
  if (beat.heads.length === 0) return;
  let high = Number.POSITIVE_INFINITY;
  let low = Number.NEGATIVE_INFINITY;
  for (const { glyph, steps } of beat.heads) {
    includeGlyph(ink, glyph, steps);
    high = Math.min(high, steps / 2);
    low = Math.max(low, steps / 2);
  }
  for (const { glyph, steps } of beat.accidentals) includeGlyph(ink, glyph, steps);
  if (beat.articulations.length > 0 || beat.techniques.length > 0) {
    includeHeadMarks(ink, beat, lineCount, metrics);
  }
  if (beat.whammyHeads.length > 0 || beat.bendHeads.length > 0) includeWhammyHelpers(ink, beat, metrics);
  if (beat.isGrace) {
    const stem = metrics.stemLength * metrics.graceScale;
    if (beat.direction === "up") include(ink, high - stem, high);
    else include(ink, low, low + stem);
  }
}

/** Articulations and techniques. */
function includeHeadMarks(ink: Ink, beat: StaffBeat, lineCount: number, metrics: EngraveMetrics): void {
  const { direction, isGrace } = beat;
  const marks = headMarks(beat, direction);
  const scale = isGrace ? metrics.graceScale : 1;
  for (const { glyph, steps } of marks.inside) includeGlyph(ink, glyph, steps);
  for (const side of ["above", "below"] as const) {
    if (marks[side].length === 0) continue;
    const start = marksStart(beat, side, direction, scale);
    const { end } = stackMarks(marks[side], start, side, lineCount, scale, metrics);
    include(ink, Math.min(start, end), Math.max(start, end));
  }
}

/** The small heads of a whammy, with the arcs that join them to their note. */
function includeWhammyHelpers(ink: Ink, beat: StaffBeat, metrics: EngraveMetrics): void {
  const strings = whammyHelperStrings(beat);
  strings.forEach((string, index) => {
    const joined = noInk();
    for (const { at, whammy, steps, string: own } of beat.bendHeads) {
      if (at === "pre" && whammy && own === string) {
        includeGlyph(joined, "noteheadBlack", steps, metrics.graceScale);
      }
    }
    for (const { steps, string: own } of beat.whammyHeads) {
      if (own === string) includeGlyph(joined, "noteheadBlack", steps, metrics.graceScale);
    }
    const note = beat.heads.find((head) => head.string === string);
    if (note) includeGlyph(joined, note.glyph, note.steps);
    const isUp = tentDirection(index, strings.length, beat.direction) === "up";
    include(ink, joined.top - (isUp ? metrics.tieHeight : 0), joined.bottom + (isUp ? 0 : metrics.tieHeight));
  });
}

/** Ties, hammer-ons and slides arch over their notes or below them; some are labelled there. */
function includeArcs(
  ink: Ink,
  links: readonly BarLink[],
  staffBeats: readonly StaffBeat[],
  lineCount: number,
  metrics: EngraveMetrics,
): void {
  const staff = { top: 0, lineGap: 1, lineCount };
  const halfLabel = metrics.effectTextSize / 2;
  const labelled = links.filter(({ kind, variant }) => kind !== "tie" && variant !== "shift");
  for (const link of links) {
    const { variant, voiceIndex, string, from, to, side } = link;
    if (variant === "shift") continue;
    const end = from ?? to!;
    const beat = staffBeats.find(
      (candidate) =>
        candidate.voiceIndex === voiceIndex &&
        candidate.beatIndex === end.beat &&
        candidate.isGrace === (end.graceIndex !== undefined) &&
        candidate.graceIndex === (end.graceIndex ?? 0),
    );
    const head = beat?.heads.find((candidate) => candidate.string === string);
    if (!beat || !head) continue;
    // A curve bulges to three quarters of the way to its control points.
    const arc = 0.5 + 0.75 * (metrics.tieHeight + metrics.tieThickness);
    const y = head.steps / 2;
    const isBelow = side ? side === "down" : beat.direction === "up";
    const outwards = isBelow ? 1 : -1;
    const label = besideLines(y + outwards * (arc + metrics.onNoteGap + halfLabel), isBelow, staff);
    // The label of a chord stands outside its ties.
    const hasLabel = labelled.some((other) => joinSameBeats(other, link));
    const edge = hasLabel ? label + outwards * halfLabel : y + outwards * arc;
    include(ink, Math.min(y, edge), Math.max(y, edge));
  }
}
