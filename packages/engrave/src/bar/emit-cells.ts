import type { StemDirection } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { bendPrefixLayout } from "../bends/prefix-layout.ts";
import { centeredGlyph, glyph } from "../draw.ts";
import { hasDisplacedHead, headOffset, headStartX, headWidthOf, widestHead } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stepsY } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { ColumnCell } from "../types/columns.ts";
import type { PrefixGlyph } from "../types/staff-beat.ts";
import { headMarks, stackMarks } from "./head-marks.ts";
import { emitLedgerLines, needsLedgerLines } from "./ledger-lines.ts";

/** Between the heads and the parentheses of a ghost note, in staff spaces. */
const PARENTHESIS_GAP = 0.2;

/** Accidentals or fingerings, left of where the heads begin. `drop` lowers them, in pixels. */
const emitPrefixGlyphs = (
  glyphs: readonly PrefixGlyph[],
  headStart: number,
  drop: number,
  staff: AlignedStaff,
  scale: number,
): Primitive[] =>
  glyphs.map((item) =>
    glyph(item.glyph, headStart - item.offset * scale, stepsY(staff, item.steps) + drop, scale),
  );

/** Half the height of a finger's digit or letter, which stand on their origin. Staff spaces. */
const HALF_FINGER = 0.5;

/** Fingers stand beside the middle of their heads, and off their ledger lines. */
function emitFingerings(
  { fingerings, accidentalWidth }: ColumnCell,
  headStart: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): Primitive[] {
  const clearance = accidentalWidth > 0 ? 0 : metrics.legerLineExtension / 2;
  return emitPrefixGlyphs(fingerings, headStart - clearance * scale, HALF_FINGER * scale, staff, scale);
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

function emitGhostParentheses(
  cell: ColumnCell,
  headStart: number,
  staff: AlignedStaff,
  scale: number,
): Primitive[] {
  const left = headStart - (glyphAdvance("noteheadParenthesisLeft") + PARENTHESIS_GAP) * scale;
  const right = headStart + (headWidthOf(cell.heads) + PARENTHESIS_GAP) * scale;
  return cell.ghostSteps.flatMap((steps) => [
    glyph("noteheadParenthesisLeft", left, stepsY(staff, steps), scale),
    glyph("noteheadParenthesisRight", right, stepsY(staff, steps), scale),
  ]);
}

/** Articulations and techniques: stacked outwards from the heads, or on them. */
function emitHeadMarks(
  cell: ColumnCell,
  headStart: number,
  stemDirection: StemDirection,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): Primitive[] {
  if (cell.articulations.length === 0 && cell.techniques.length === 0) return [];
  const { heads } = cell;
  const marks = headMarks(cell, stemDirection);
  const steps = heads.map((head) => head.steps);
  const center = headStart + (headWidthOf(heads) / 2) * scale;
  const primitives: Primitive[] = [];
  for (const side of ["above", "below"] as const) {
    const outermost = side === "above" ? Math.min(...steps) : Math.max(...steps);
    const size = scale / staff.lineGap;
    const { middles } = stackMarks(marks[side], outermost, side, staff.lineCount, size, metrics);
    marks[side].forEach((name, index) => {
      primitives.push(centeredGlyph(name, center, stepsY(staff, 2 * middles[index]!), scale));
    });
  }
  for (const mark of marks.inside) {
    const head = heads.find((candidate) => candidate.steps === mark.steps) ?? heads[0]!;
    const offset = headOffset(head, stemDirection, widestHead(heads), hasDisplacedHead(heads));
    primitives.push(glyph(mark.glyph, headStart + offset * scale, stepsY(staff, mark.steps), scale));
  }
  return primitives;
}

/** Most beats are heads and nothing else, which spares them some work. */
const isPlain = ({ prefixWidth, accidentalWidth, articulations, techniques }: ColumnCell) =>
  prefixWidth + accidentalWidth === 0 && articulations.length + techniques.length === 0;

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
    ...emitPrefixGlyphs(cell.accidentals, start, 0, staff, scale),
    ...emitFingerings(cell, start, staff, metrics, scale),
    ...emitGhostParentheses(cell, start, staff, scale),
    ...notes,
    ...emitHeadMarks(cell, start, stemDirection, staff, metrics, scale),
  ];
}

/** The ledger lines of a cell's heads, which are painted beneath all heads of the bar. */
export function emitStaffCellLedgers(
  cell: ColumnCell,
  x: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): readonly Primitive[] {
  const { heads, stemDirection } = cell;
  if (!heads.some(({ steps }) => needsLedgerLines(steps, staff.lineCount))) return [];
  const start = headStartX(cell, x, scale);
  const widest = widestHead(heads);
  const anyDisplaced = hasDisplacedHead(heads);
  const placed = heads.map((head) => {
    const left = start + headOffset(head, stemDirection, widest, anyDisplaced) * scale;
    return { steps: head.steps, left, right: left + glyphAdvance(head.glyph) * scale };
  });
  return emitLedgerLines(placed, staff, metrics, scale);
}
