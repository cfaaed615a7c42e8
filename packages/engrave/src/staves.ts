import { clamp, clampIndex } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { type Ink, line } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";
import type { AlignedStaff } from "./types/aligned.ts";
import type { StaffFilter, StaffGeometry, StaffKind, TrackStaves } from "./types/context.ts";

export const drawsNoteheads = (kind: StaffKind): boolean => kind !== "tab";

/** Staff spaces between two lines of a staff. */
export function staffLineGap(kind: StaffKind, metrics: EngraveMetrics): number {
  return kind === "tab" ? metrics.tabLineGap : 1;
}

/** From the top line to the bottom line, in the unit of `lineGap`. */
export function staffHeight(lineCount: number, lineGap = 1): number {
  return Math.max(0, lineCount - 1) * lineGap;
}

/** How far bar lines reach beyond the staff, in staff spaces: on one or two lines they would have hardly any length. */
export const barLineReach = (lineCount: number): number => (lineCount < 3 ? 1 : 0);

export function staffGeometryOf(kind: StaffKind, lineCount: number, metrics: EngraveMetrics): StaffGeometry {
  return { kind, lineCount, lineGap: staffLineGap(kind, metrics) };
}

/** The lines to draw, 0 being the top one. A slash staff shows only its middle. */
function drawnStaffLines(kind: StaffKind, lineCount: number): number[] {
  if (kind === "slash") return [staffHeight(lineCount) / 2];
  return Array.from({ length: lineCount }, (_, line) => line);
}

/** How far below a tablature's lowest line its stems begin, to clear the frets on that line. */
export function tabRhythmOffset(metrics: EngraveMetrics): number {
  return metrics.tabTextSize / 2 + metrics.tabRhythmGap;
}

/** How far the effect bands of a tablature stand off its outer lines. */
function tabSymbolBase(metrics: EngraveMetrics): number {
  return metrics.tabTextSize / 2;
}

/** The same for any kind of staff: noteheads keep their own room. */
export function symbolBaseOf(kind: StaffKind, metrics: EngraveMetrics): number {
  return drawsNoteheads(kind) ? 0 : tabSymbolBase(metrics);
}

/** Whether an item meant for one staff of a track is drawn on this one. Slashes beside another staff have no items. */
export function drawsOnStaves(
  filter: StaffFilter,
  { staffKind, trackStaves }: { readonly staffKind: StaffKind; readonly trackStaves: TrackStaves },
): boolean {
  if (staffKind === "slash") return trackStaves === "slash";
  return filter === "both" || trackStaves !== "both" || staffKind === filter;
}

/** The same for what tells how to strum, chords and pick strokes: it stands above the slashes of a track that shows any. */
export const drawsForStrumming = (
  filter: StaffFilter,
  context: Parameters<typeof drawsOnStaves>[1] & { readonly hasSlashes: boolean },
): boolean => (context.hasSlashes ? context.staffKind === "slash" : drawsOnStaves(filter, context));

/** The pieces of a line of that length that its gaps leave. */
function splitLine(length: number, gaps: readonly LineGap[], pxPerSpace: number): readonly LinePiece[] {
  const pieces: LinePiece[] = [];
  let position = 0;
  for (const gap of [...gaps].sort((a, b) => a.left - b.left)) {
    const start = clamp(gap.left, 0, length);
    const end = clamp(gap.right, 0, length);
    if (end <= start) continue;
    if (start > position) pieces.push([position, start]);
    position = Math.max(position, end);
  }
  if (length > position) pieces.push([position, length]);
  return withoutCrumbs(pieces, length, pxPerSpace);
}

/** Its left and its right end. */
type LinePiece = readonly [number, number];

/**
 * Between close frets a piece may be so short that it reads as an augmentation dot. It is left out, and so are those
 * that belong to the same run of frets: between single digits they are longer.
 */
function withoutCrumbs(
  pieces: readonly LinePiece[],
  length: number,
  pxPerSpace: number,
): readonly LinePiece[] {
  const kept: LinePiece[] = [];
  let run: LinePiece[] = [];
  const isShorter = ([start, end]: LinePiece, spaces: number) => end - start < spaces * pxPerSpace;
  const endRun = () => {
    if (!run.some((piece) => isShorter(piece, CRUMB))) kept.push(...run);
    run = [];
  };
  for (const piece of pieces) {
    if (piece[0] > 0 && piece[1] < length && isShorter(piece, DASH)) {
      run.push(piece);
    } else {
      endRun();
      kept.push(piece);
    }
  }
  endRun();
  return kept;
}

/** In staff spaces. A run of frets that leaves crumbs between two digits leaves dashes between single ones. */
const CRUMB = 0.6;
const DASH = 1.5;

/** The lines of a staff through one bar, with the holes that it has behind frets and fingers. */
export function emitStaffLines(
  staff: AlignedStaff,
  length: number,
  gaps: readonly LineGap[],
  pxPerSpace: number,
): readonly Primitive[] {
  return drawnStaffLines(staff.kind, staff.lineCount).flatMap((index) => {
    const y = staff.top + index * staff.lineGap;
    const holes = gaps.filter((gap) => gap.line === index);
    return splitLine(length, holes, pxPerSpace).map(([x, x2]) =>
      line(x, y, x2, y, staff.lineThickness, "staffLine"),
    );
  });
}

type Lines = Pick<AlignedStaff, "top" | "lineGap" | "lineCount">;

/** Y of a step, which is half a line gap. */
export function stepsY(staff: Pick<AlignedStaff, "top" | "lineGap">, steps: number): number {
  return staff.top + (steps / 2) * staff.lineGap;
}

/** Index of a string's line, kept on the staff. */
export function stringLine(string: number, lineCount: number): number {
  return clampIndex(string - 1, lineCount);
}

/** Y of a string's line. */
export function stringY(staff: Lines, string: number): number {
  return staff.top + stringLine(string, staff.lineCount) * staff.lineGap;
}

/** The middle between the top and bottom line. */
export function staffCenter(staff: Lines): number {
  return staff.top + (Math.max(0, staff.lineCount - 1) / 2) * staff.lineGap;
}

/** Y of the bottom line. */
export function staffBottomOf(staff: Lines): number {
  return staff.top + Math.max(0, staff.lineCount - 1) * staff.lineGap;
}

/** A hole in a line of a staff, behind a fret, a finger or a word. */
export interface LineGap {
  readonly line: number;
  readonly left: number;
  readonly right: number;
}

/** The holes that a sign or a word on a staff needs, which its lines would cross out. Takes its ink. */
export function gapsBehind(
  ink: Ink,
  { top, lineGap, lineCount }: Lines,
  pxPerSpace: number,
): readonly LineGap[] {
  const margin = GAP_MARGIN * pxPerSpace;
  const isCrossed = (line: number) => top + line * lineGap > ink.top && top + line * lineGap < ink.bottom;
  return Array.from({ length: lineCount }, (_, line) => line)
    .filter(isCrossed)
    .map((line) => ({ line, left: ink.left - margin, right: ink.right + margin }));
}

/** Between a sign and the ends of a line, in staff spaces. */
const GAP_MARGIN = 0.25;
