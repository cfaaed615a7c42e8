import { clamp, type StemDirection } from "@quavrelle/model";
import { type GlyphPrimitive, glyphAdvance, type LinePrimitive, type Primitive } from "@quavrelle/paint";
import { centeredGlyph, glyph, glyphInk, type Ink, line } from "../draw.ts";
import {
  bendPrefixLayout,
  bodyX,
  cellStemX,
  hasDisplacedHead,
  headOffset,
  headStartX,
  headWidthOf,
  widestHead,
} from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { FINGER_SIZE } from "../pitch/head-columns.ts";
import { restGlyph } from "../rhythm/rests.ts";
import { gapsBehind, type LineGap, stepsY, stringLine } from "../staves.ts";
import type { AlignedStaff, PlacedColumn } from "../types/aligned.ts";
import type { ColumnCell, PrefixGlyph } from "../types/measured.ts";
import { headMarks, markSize, marksStart, stackMarks } from "./head-marks.ts";

/**
 * A beat on a staff with noteheads: accidentals, fingerings, parentheses, heads, articulations.
 * `x` is where its body begins; `scale` is in px per staff space, smaller for grace notes.
 */
export function emitStaffCell(
  cell: ColumnCell,
  x: number,
  stemDirection: StemDirection,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): readonly Primitive[] {
  const { heads } = cell;
  if (heads.length === 0) return [];
  const start = headStartX(cell, x, scale);
  const widest = widestHead(heads);
  const anyDisplaced = hasDisplacedHead(heads);
  const notes = heads.map((head) => {
    const offset = headOffset(head, stemDirection, widest, anyDisplaced);
    return glyph(head.glyph, start + offset * scale, stepsY(staff, head.steps), scale);
  });
  if (isPlain(cell)) return notes;
  return [
    ...emitBendPrefixHeads(cell, x, staff, metrics, scale),
    ...emitAccidentals(cell.accidentals, start, staff, scale),
    ...emitFingerings(cell.fingerings, start, staff, scale),
    ...emitGhostParentheses(cell, start, stemDirection, staff, scale),
    ...notes,
    ...emitHeadMarks(cell, x, stemDirection, staff, metrics, scale),
  ];
}

/** Most beats are heads and nothing else, which spares them some work. */
const isPlain = ({ prefixWidth, accidentalWidth, articulations, techniques }: ColumnCell) =>
  prefixWidth + accidentalWidth === 0 && articulations.length + techniques.length === 0;

/**
 * The ledger lines of a cell's heads, which are painted beneath all heads of the bar. They reach `extension` staff
 * spaces beyond them.
 */
export function emitStaffCellLedgers(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
  extension: number,
): readonly Primitive[] {
  const { heads, stemDirection } = cell;
  if (!hasLedgerLines(cell, staff)) return [];
  const start = headStartX(cell, x, scale);
  const widest = widestHead(heads);
  const anyDisplaced = hasDisplacedHead(heads);
  const placed = heads.map((head) => {
    const left = start + headOffset(head, stemDirection, widest, anyDisplaced) * scale;
    return { steps: head.steps, left, right: left + glyphAdvance(head.glyph) * scale };
  });
  return emitLedgerLines(placed, staff, metrics, scale, extension);
}

/** How far the ledger lines of a bar reach beyond their heads: less where those of close notes would join. */
export function ledgerExtension(
  columns: readonly PlacedColumn[],
  staff: AlignedStaff,
  { legerLineExtension }: EngraveMetrics,
  pxPerSpace: number,
): number {
  let room = Number.POSITIVE_INFINITY;
  for (const [index, placed] of columns.entries()) {
    const next = columns[index + 1];
    if (!next?.column.cells.some((cell) => hasLedgerLines(cell, staff))) continue;
    for (const cell of placed.column.cells) {
      if (!hasLedgerLines(cell, staff)) continue;
      room = Math.min(room, (next.x - bodyX(placed, pxPerSpace)) / pxPerSpace - cell.notesWidth);
    }
  }
  return clamp((room - LEDGER_GAP) / 2, SHORTEST_EXTENSION, legerLineExtension);
}

/** Between the ledger lines of two notes. Staff spaces. */
const LEDGER_GAP = 0.2;
const SHORTEST_EXTENSION = 0.1;

const hasLedgerLines = ({ heads }: ColumnCell, { lineCount }: AlignedStaff): boolean =>
  heads.some(({ steps }) => needsLedgerLines(steps, lineCount));

/** The lines that lead from the staff to some heads. Each is as long as the heads that stand on it or beyond it. */
export function emitLedgerLines(
  heads: readonly PlacedHead[],
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
  extension = metrics.legerLineExtension,
): readonly LinePrimitive[] {
  const bottom = bottomSteps(staff.lineCount);
  const lines: LinePrimitive[] = [];
  const addUntil = (first: number, outwards: -2 | 2) => {
    for (let steps = first; ; steps += outwards) {
      const served = heads.filter((head) => (head.steps - steps) * outwards >= 0);
      if (served.length === 0) return;
      const left = Math.min(...served.map((head) => head.left)) - extension * scale;
      const right = Math.max(...served.map((head) => head.right)) + extension * scale;
      const y = stepsY(staff, steps);
      lines.push(line(left, y, right, y, metrics.legerLineThickness * scale, "staffLine"));
    }
  };
  addUntil(-2, -2);
  addUntil(bottom + 2, 2);
  return lines;
}

/** A head, full-sized or small, with its ends in pixels. */
interface PlacedHead {
  readonly steps: number;
  readonly left: number;
  readonly right: number;
}

/** Whether a head is so far above or below the staff that lines must lead to it. */
const needsLedgerLines = (steps: number, lineCount: number): boolean =>
  steps <= -2 || steps >= bottomSteps(lineCount) + 2;

const bottomSteps = (lineCount: number) => 2 * Math.max(0, lineCount - 1);

/** Left of where the heads begin. */
const emitAccidentals = (
  accidentals: readonly PrefixGlyph[],
  headStart: number,
  staff: AlignedStaff,
  scale: number,
): GlyphPrimitive[] =>
  accidentals.map((sign) =>
    glyph(sign.glyph, headStart - sign.offset * scale, stepsY(staff, sign.steps), scale),
  );

/** Fingers stand beside the middle of their heads. */
const emitFingerings = (
  fingerings: readonly PrefixGlyph[],
  headStart: number,
  staff: AlignedStaff,
  scale: number,
): GlyphPrimitive[] =>
  fingerings.map((finger) =>
    glyph(
      finger.glyph,
      headStart - finger.offset * scale,
      stepsY(staff, finger.steps) + HALF_FINGER * scale,
      scale * FINGER_SIZE,
    ),
  );

/** Half the height of a finger's digit or letter, which stand on their origin. Staff spaces. */
const HALF_FINGER = FINGER_SIZE / 2;

/** The holes that the fingers of a cell need in the lines of the staff, which would cross them out. */
export const fingeringGaps = (
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  scale: number,
): readonly LineGap[] =>
  emitFingerings(cell.fingerings, headStartX(cell, x, scale), staff, scale).flatMap((finger) =>
    gapsBehind(glyphInk(finger), staff, scale),
  );

/** Where the fingers and accidentals of a cell are drawn. */
export function prefixInk(cell: ColumnCell, x: number, staff: AlignedStaff, scale: number): readonly Ink[] {
  const start = headStartX(cell, x, scale);
  const fingers = emitFingerings(cell.fingerings, start, staff, scale);
  return [...fingers, ...emitAccidentals(cell.accidentals, start, staff, scale)].map(glyphInk);
}

/** The pitch that a pre-bent note starts from, as small heads in parentheses before it. */
function emitBendPrefixHeads(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): Primitive[] {
  const layout = bendPrefixLayout(cell.bendHeads, metrics.graceScale);
  if (!layout) return [];
  const small = scale * metrics.graceScale;
  return cell.bendHeads.flatMap((head) => {
    if (head.at !== "pre") return [];
    const y = stepsY(staff, head.steps);
    const left = x + layout.headX * scale;
    const right = left + glyphAdvance("noteheadBlack") * small;
    return [
      ...emitLedgerLines([{ steps: head.steps, left, right }], staff, metrics, small),
      glyph("noteheadParenthesisLeft", x, y, scale),
      glyph("noteheadBlack", left, y, small),
      glyph("noteheadParenthesisRight", x + layout.closeX * scale, y, scale),
      ...(head.accidental ? [glyph(head.accidental, x + layout.accidentalX * scale, y, small)] : []),
    ];
  });
}

/** Close around their head, and around those that stand beside it. */
function emitGhostParentheses(
  { heads, ghostSteps }: ColumnCell,
  headStart: number,
  stemDirection: StemDirection,
  staff: AlignedStaff,
  scale: number,
): Primitive[] {
  if (ghostSteps.length === 0) return [];
  const outside = glyphAdvance("noteheadParenthesisLeft") + PARENTHESIS_GAP;
  const widest = widestHead(heads);
  const anyDisplaced = hasDisplacedHead(heads);
  return ghostSteps.flatMap((steps) => {
    const beside = heads.filter((head) => Math.abs(head.steps - steps) < 2);
    const lefts = beside.map((head) => headOffset(head, stemDirection, widest, anyDisplaced));
    const rights = beside.map((head, index) => lefts[index]! + glyphAdvance(head.glyph));
    const left = headStart + (Math.min(...lefts) - outside) * scale;
    const right = headStart + (Math.max(...rights) + PARENTHESIS_GAP) * scale;
    const y = stepsY(staff, steps);
    return [
      glyph("noteheadParenthesisLeft", left, y, scale),
      glyph("noteheadParenthesisRight", right, y, scale),
    ];
  });
}

/** Between the heads and the parentheses of a ghost note, in staff spaces. */
const PARENTHESIS_GAP = 0.2;

/** Articulations and techniques: stacked outwards from the heads, or on them. */
function emitHeadMarks(
  cell: ColumnCell,
  x: number,
  stemDirection: StemDirection,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): Primitive[] {
  if (cell.articulations.length === 0 && cell.techniques.length === 0) return [];
  const { heads } = cell;
  const headStart = headStartX(cell, x, scale);
  const marks = headMarks(cell, stemDirection);
  const center = headStart + (headWidthOf(heads) / 2) * scale;
  const primitives: Primitive[] = [];
  for (const side of ["above", "below"] as const) {
    const size = scale / staff.lineGap;
    const start = marksStart(cell, side, stemDirection, size);
    const { middles } = stackMarks(marks[side], start, side, staff.lineCount, size, metrics);
    const middleX = start === cell.stemEnd ? cellStemX(cell, x, staff.kind, scale) : center;
    marks[side].forEach((name, index) => {
      primitives.push(
        centeredGlyph(name, middleX, stepsY(staff, 2 * middles[index]!), scale * markSize(name)),
      );
    });
  }
  for (const mark of marks.inside) {
    const head = heads.find((candidate) => candidate.steps === mark.steps) ?? heads[0]!;
    const offset = headOffset(head, stemDirection, widestHead(heads), hasDisplacedHead(heads));
    primitives.push(glyph(mark.glyph, headStart + offset * scale, stepsY(staff, mark.steps), scale));
  }
  return primitives;
}

/** Augmentation dots after a cell's notes or rest. None for what is not drawn. */
export function emitDots(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly GlyphPrimitive[] {
  if (cell.dots === 0 || cell.uselessRest || stemDotsOf(cell) > 0) return [];
  const left = x + (dottedWidthOf(cell, metrics) + metrics.augmentationDotGap) * pxPerSpace;
  return dotRows(cell, staff).flatMap((y) => emitDotRow(cell.dots, left, y, metrics, pxPerSpace));
}

export const emitDotRow = (
  count: number,
  left: number,
  y: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly GlyphPrimitive[] =>
  Array.from({ length: count }, (_, dot) =>
    glyph("augmentationDot", left + dot * metrics.augmentationDotSpacing * pxPerSpace, y, pxPerSpace),
  );

/** The width of what the dots stand behind. */
function dottedWidthOf(cell: ColumnCell, metrics: EngraveMetrics): number {
  if (cell.heads.length + cell.frets.length > 0) return cell.notesWidth + dotsShiftOf(cell, metrics);
  return cell.deadSlapped ? metrics.deadSlapWidth : cell.prefixWidth + glyphAdvance(restGlyph(cell.duration));
}

/** The dots of notes without heads or frets. On tablature they only go on sounding: their stem tells how long. */
export const stemDotsOf = ({ dots, isRest, deadSlapped, heads, frets }: ColumnCell): number =>
  isRest || deadSlapped || heads.length + frets.length > 0 ? 0 : dots;

/** Staff spaces that augmentation dots take after the notes; 0 without any. */
export const dotsWidthOf = ({ dots }: Pick<ColumnCell, "dots">, metrics: EngraveMetrics): number =>
  dots > 0 ? metrics.augmentationDotGap + dots * metrics.augmentationDotSpacing : 0;

/**
 * How far the dots stand off the notes beyond their usual gap, in staff spaces: behind a flag that would touch the
 * dot above the line of the highest head.
 */
export function dotsShiftOf({ dots, hasFlagBeside, heads }: ColumnCell, metrics: EngraveMetrics): number {
  if (dots === 0 || !hasFlagBeside || heads.length === 0) return 0;
  const isTouched = isOnLine(Math.min(...heads.map((head) => head.steps)));
  return isTouched ? glyphAdvance("flag8thUp") - metrics.augmentationDotGap / 2 : 0;
}

/** The heights of a cell's rows of dots: one for each head, else one amid its frets or beside its rest. */
function dotRows(cell: ColumnCell, staff: AlignedStaff): readonly number[] {
  if (cell.frets.length > 0) {
    const strings = cell.frets.map((fret) => stringLine(fret.string, staff.lineCount));
    return [staff.top + ((Math.min(...strings) + Math.max(...strings)) / 2) * staff.lineGap];
  }
  const steps =
    cell.heads.length > 0
      ? [...new Set(cell.heads.map((head) => head.steps))]
      : [Math.max(0, staff.lineCount - 1) + 2 * cell.restOffset];
  return dotSteps(steps).map((step) => stepsY(staff, step));
}

/** Dots stand in spaces: those of a head on a line in the space above it or, where that is taken, below. */
function dotSteps(steps: readonly number[]): readonly number[] {
  const rows = new Set(steps.filter((step) => !isOnLine(step)));
  for (const step of steps) {
    if (isOnLine(step)) rows.add(rows.has(step - 1) ? step + 1 : step - 1);
  }
  return [...rows].sort((a, b) => a - b);
}

const isOnLine = (steps: number) => steps % 2 === 0;
