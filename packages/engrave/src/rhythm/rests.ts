import type { BarModel, NoteValue } from "@quavrelle/model";
import {
  type GlyphName,
  type GlyphPrimitive,
  glyphAdvance,
  glyphMetrics,
  type Primitive,
} from "@quavrelle/paint";
import { glyph, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads, stringLine } from "../staves.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { StaffGeometry } from "../types/context.ts";
import type { BeamEdge, ColumnCell } from "../types/measured.ts";

/*
 * Rests are placed in staff lines down from the top line: 0 is the top line, 0.5 the space below it.
 */

/** A piece of a staff's height, in staff lines. */
interface LineSpan {
  readonly top: number;
  readonly bottom: number;
}

const REST_GLYPHS: Readonly<Record<NoteValue, GlyphName>> = {
  whole: "restWhole",
  half: "restHalf",
  quarter: "restQuarter",
  eighth: "rest8th",
  sixteenth: "rest16th",
  thirtySecond: "rest32nd",
  sixtyFourth: "rest64th",
};

export const restGlyph = (duration: NoteValue): GlyphName => REST_GLYPHS[duration];

/**
 * The line on which a rest's glyph has its origin, before any offset. A half rest stands on the middle line, or on the
 * one below the middle; a whole rest hangs from the line above that, or from the middle line of a small staff.
 */
function restBaseLine(duration: NoteValue, { kind, lineCount }: StaffLines): number {
  const middle = Math.max(0, lineCount - 1) / 2;
  if (!STANDING_OR_HANGING.has(duration)) return middle;
  const isSmall = lineCount === 1 || lineCount === 3 || kind === "slash";
  return Math.ceil(middle) - (duration === "whole" && !isSmall ? 1 : 0);
}

type StaffLines = Pick<StaffGeometry, "kind" | "lineCount">;

/** These rests look alike, and are told apart by the line that they touch. */
const STANDING_OR_HANGING: ReadonlySet<NoteValue> = new Set(["whole", "half"]);

/** The rest of a cell. Off the staff it brings along the line that it stands on or hangs from. */
export function emitRest(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const name = restGlyph(cell.duration);
  const index = restBaseLine(cell.duration, staff) + cell.restOffset;
  const y = staff.top + index * staff.lineGap;
  const rest = glyph(name, x, y, pxPerSpace);
  if (!STANDING_OR_HANGING.has(cell.duration) || isDrawnLine(index, staff)) return [rest];
  const extension = metrics.legerLineExtension * pxPerSpace;
  const right = x + glyphAdvance(name) * pxPerSpace + extension;
  return [line(x - extension, y, right, y, metrics.legerLineThickness * pxPerSpace, "staffLine"), rest];
}

/** A staff of slashes has only its middle line. */
const isDrawnLine = (index: number, { kind, lineCount }: StaffLines) =>
  kind === "slash" ? index === (lineCount - 1) / 2 : index >= 0 && index < lineCount;

/** The ink of a rest. */
export function restSpan(cell: Pick<ColumnCell, "duration" | "restOffset">, staff: StaffGeometry): LineSpan {
  const { bbox } = glyphMetrics(restGlyph(cell.duration));
  const base = restBaseLine(cell.duration, staff) + cell.restOffset;
  return { top: base + bbox.y0 / staff.lineGap, bottom: base + bbox.y1 / staff.lineGap };
}

/** Where a rest starts out in a bar of several voices: odd voices above the middle, even ones below. */
export function restOffsetOf(voiceIndex: number, voiceCount: number, metrics: EngraveMetrics): number {
  if (voiceCount <= 1) return 0;
  const distance = (Math.floor(voiceIndex / 2) + 1) * metrics.voiceRestOffset;
  return voiceIndex % 2 === 0 ? -distance : distance;
}

const NO_VOICES: ReadonlySet<number> = new Set();

/** The voices that only rest while another one plays. */
export function uselessRestVoices(bar: BarModel): ReadonlySet<number> {
  const resting = bar.voices.map((voice) => voice.beats.every((beat) => beat.isRest));
  if (resting.every(Boolean)) return NO_VOICES;
  return new Set(
    resting.flatMap((rests, index) => (rests && bar.voices[index]!.beats.length > 0 ? [index] : [])),
  );
}

/** No voice of the bar has a beat. */
export const isEmptyBar = (bar: BarModel): boolean => bar.voices.every((voice) => voice.beats.length === 0);

/** The whole rest of a silent bar, centred in the bar. */
export function emitEmptyBarRest(bar: AlignedBar, staff: AlignedStaff, pxPerSpace: number): GlyphPrimitive {
  const x = bar.middleX - (glyphAdvance("restWhole") / 2) * pxPerSpace;
  return glyph("restWhole", x, staff.top + restBaseLine("whole", staff) * staff.lineGap, pxPerSpace);
}

/** Spans that only touch do not collide. */
const TOLERANCE = 0.000001;

const overlaps = (a: LineSpan, b: LineSpan) =>
  Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > TOLERANCE;

/** What rests keep off a cell's notes: one span for each head, with some air, or fret; none for a rest. */
function noteSpans(cell: ColumnCell, staff: StaffGeometry, metrics: EngraveMetrics): LineSpan[] {
  if (cell.isRest) return [];
  if (drawsNoteheads(staff.kind)) {
    return cell.heads.map((head) => {
      const { bbox } = glyphMetrics(head.glyph);
      return {
        top: (head.steps / 2 + bbox.y0 - HEAD_AIR) / staff.lineGap,
        bottom: (head.steps / 2 + bbox.y1 + HEAD_AIR) / staff.lineGap,
      };
    });
  }
  const half = (metrics.tabTextSize * (cell.isGrace ? metrics.graceScale : 1)) / 2 / staff.lineGap;
  return cell.frets.map((fret) => {
    const line = stringLine(fret.string, staff.lineCount);
    return { top: line - half, bottom: line + half };
  });
}

/** Between a rest and the head of another voice, in staff spaces. */
const HEAD_AIR = 0.35;

/** About where the stem of a cell stands, from its heads to the middle line at least: beams may make it longer. */
function stemSpans(cell: ColumnCell, staff: StaffGeometry, metrics: EngraveMetrics): LineSpan[] {
  if (cell.heads.length === 0 || cell.duration === "whole" || cell.isGrace) return [];
  const lines = cell.heads.map((head) => head.steps / 2 / staff.lineGap);
  const length = metrics.stemLength / staff.lineGap;
  const highest = Math.min(...lines);
  const lowest = Math.max(...lines);
  const middle = (staff.lineCount - 1) / 2;
  return cell.stemDirection === "up"
    ? [{ top: Math.min(highest - length, middle), bottom: lowest }]
    : [{ top: highest, bottom: Math.max(lowest + length, middle) }];
}

/**
 * A way up for a rest that would leave a tablature downwards, where the stems stand: the nearest free place among
 * the notes. Undefined when there is none.
 */
function moveAmongFrets(rest: LineSpan, notes: readonly LineSpan[]): number | undefined {
  for (let move = -1; rest.top + move >= 0; move -= 1) {
    const moved = { top: rest.top + move, bottom: rest.bottom + move };
    if (!notes.some((note) => overlaps(note, moved))) return move;
  }
  return undefined;
}

/** Between a rest and the beam that spans it, in staff lines. */
const BEAM_GAP = 0.25;

/** The whole lines by which a rest must move to stand clear of the beam that spans it. */
function moveOffBeam(rest: LineSpan, beam: BeamEdge | undefined): number {
  if (!beam) return 0;
  return beam.direction === "up"
    ? Math.max(0, Math.ceil(beam.y + BEAM_GAP - rest.top - TOLERANCE))
    : Math.min(0, Math.floor(beam.y - BEAM_GAP - rest.bottom + TOLERANCE));
}

/** Moves the rests of one column off the beams that span them, unless the notes of other voices stand there. */
export function avoidBeams(
  cells: readonly ColumnCell[],
  beamOver: (cell: ColumnCell) => BeamEdge | undefined,
  staff: StaffGeometry,
  metrics: EngraveMetrics,
): readonly ColumnCell[] {
  if (!cells.some((cell) => cell.isRest && beamOver(cell))) return cells;
  const notes = cells.flatMap((cell) => noteSpans(cell, staff, metrics));
  return cells.map((cell) => {
    const rest = restSpan(cell, staff);
    const move = cell.isRest ? moveOffBeam(rest, beamOver(cell)) : 0;
    const moved = { top: rest.top + move, bottom: rest.bottom + move };
    if (move === 0 || notes.some((note) => overlaps(note, moved))) return cell;
    return { ...cell, restOffset: cell.restOffset + move, restAvoided: true };
  });
}

/** All voices rest equally long. */
const isOneRest = (cells: readonly ColumnCell[]): boolean =>
  cells.every(
    ({ isRest, uselessRest, deadSlapped, duration, dots }) =>
      isRest && !uselessRest && !deadSlapped && duration === cells[0]!.duration && dots === cells[0]!.dots,
  );

/**
 * Moves the rests of one column clear of other voices by whole lines: voices 1 and 3 up, 2 and 4 down. They avoid
 * notes with their stems, and the rests of the voices before them; equal rests become one. Gives the same list when
 * nothing moved.
 */
export function avoidRestCollisions(
  cells: readonly ColumnCell[],
  staff: StaffGeometry,
  metrics: EngraveMetrics,
): readonly ColumnCell[] {
  if (cells.length < 2 || !cells.some((cell) => cell.isRest)) return cells;
  if (isOneRest(cells)) {
    return cells.map((cell, index) =>
      index === 0 ? { ...cell, restOffset: 0 } : { ...cell, uselessRest: true },
    );
  }
  let hasMoved = false;
  const rests: LineSpan[] = [];
  const avoided = cells.map((cell) => {
    if (!cell.isRest || cell.deadSlapped || cell.uselessRest) return cell;
    const notes = cells
      .filter((other) => other.voiceIndex !== cell.voiceIndex)
      .flatMap((other) => [...noteSpans(other, staff, metrics), ...stemSpans(other, staff, metrics)]);
    const taken = [...notes, ...rests];
    const rest = restSpan(cell, staff);
    let move = 0;
    if (taken.some((span) => overlaps(span, rest))) {
      move =
        cell.voiceIndex % 2 === 0
          ? Math.floor(Math.min(...taken.map((span) => span.top)) - rest.bottom + TOLERANCE)
          : Math.ceil(Math.max(...taken.map((span) => span.bottom)) - rest.top - TOLERANCE);
      if (!drawsNoteheads(staff.kind) && rest.bottom + move > staff.lineCount - 1) {
        move = moveAmongFrets(rest, taken) ?? move;
      }
    }
    rests.push({ top: rest.top + move, bottom: rest.bottom + move });
    if (move === 0) return cell;
    hasMoved = true;
    return { ...cell, restOffset: cell.restOffset + move, restAvoided: true };
  });
  return hasMoved ? avoided : cells;
}
