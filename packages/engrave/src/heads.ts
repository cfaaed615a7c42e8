import { clamp, type NoteValue, type StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphAdvance } from "@quavrelle/paint";
import { drawsNoteheads } from "./staves.ts";
import type { PlacedColumn } from "./types/aligned.ts";
import type { BendHead } from "./types/bends.ts";
import type { StaffKind } from "./types/context.ts";
import type { ColumnCell, NoteHead, StaffBeat } from "./types/measured.ts";

/* Which heads notes have, and where those of a beat stand: pixels, from the x where the body of the beat begins. */

type HeadsOf = Pick<StaffBeat, "heads" | "prefixWidth" | "accidentalWidth">;

/** The largest advance among the heads, in staff spaces; 0 without heads. */
export function widestHead(heads: readonly NoteHead[]): number {
  let widest = 0;
  for (const head of heads) widest = Math.max(widest, glyphAdvance(head.glyph));
  return widest;
}

export const hasDisplacedHead = (heads: readonly NoteHead[]): boolean =>
  heads.some((head) => head.column > 0);

/** Width of all columns of heads, in staff spaces. */
export function headWidthOf(heads: readonly NoteHead[]): number {
  let columns = 1;
  for (const { column } of heads) columns = Math.max(columns, column + 1);
  return widestHead(heads) * columns;
}

/** Where a column's bodies begin: after what leads to them. */
export function bodyX({ x, restX, column }: PlacedColumn, pxPerSpace: number): number {
  return restX ?? x + column.leading * pxPerSpace;
}

/** Where the heads begin: after prefix and accidentals. */
export function headStartX(beat: HeadsOf, x: number, pxPerSpace: number): number {
  return x + (beat.prefixWidth + beat.accidentalWidth) * pxPerSpace;
}

/**
 * A head's shift from the head start, in staff spaces. All heads of the first two columns touch the stem, also those
 * of other widths.
 */
export function headOffset(
  head: NoteHead,
  stemDirection: StemDirection,
  widest: number,
  anyDisplaced: boolean,
): number {
  if (head.column > 1) return head.column * widest;
  const isLeftOfStem = (stemDirection === "up") === (head.column === 0);
  if (isLeftOfStem) return widest - glyphAdvance(head.glyph);
  return stemDirection === "up" || anyDisplaced ? widest : 0;
}

export function headCenterX(
  beat: HeadsOf,
  head: NoteHead,
  x: number,
  stemDirection: StemDirection,
  pxPerSpace: number,
): number {
  const offset = headOffset(head, stemDirection, widestHead(beat.heads), hasDisplacedHead(beat.heads));
  return headStartX(beat, x, pxPerSpace) + (offset + glyphAdvance(head.glyph) / 2) * pxPerSpace;
}

/** The stem stands right of the heads when it points up, left of them when it points down. */
export function stemX(beat: HeadsOf, x: number, stemDirection: StemDirection, pxPerSpace: number): number {
  const beside = stemDirection === "up" || hasDisplacedHead(beat.heads) ? widestHead(beat.heads) : 0;
  return headStartX(beat, x, pxPerSpace) + beside * pxPerSpace;
}

/** The stem of any cell: on tablature it stands under the middle of the frets. */
export function cellStemX(cell: ColumnCell, x: number, kind: StaffKind, pxPerSpace: number): number {
  return drawsNoteheads(kind)
    ? stemX(cell, x, cell.stemDirection, pxPerSpace)
    : x + (cell.fretAxisWidth * pxPerSpace) / 2;
}

/** A plain notehead. */
export function defaultNoteheadGlyph(duration: NoteValue): GlyphName {
  if (duration === "whole") return "noteheadWhole";
  return duration === "half" ? "noteheadHalf" : "noteheadBlack";
}

/** The head of a harmonic. */
export const diamondGlyph = (duration: NoteValue): GlyphName =>
  duration === "whole" || duration === "half" ? "noteheadDiamondWhiteWide" : "noteheadDiamondBlackWide";

/** The head of a note of standard notation. */
export function noteheadGlyph(duration: NoteValue, isDead: boolean, isNaturalHarmonic: boolean): GlyphName {
  if (isDead) return "noteheadXOrnate";
  return isNaturalHarmonic ? diamondGlyph(duration) : defaultNoteheadGlyph(duration);
}

/** Beyond every pitch in every clef. */
const FARTHEST_STEP = 100;

/**
 * Keeps a head near its staff. Files may name any staff line and any transposition, and each step needs paper
 * and ledger lines.
 */
export const boundedSteps = (steps: number): number => clamp(steps, -FARTHEST_STEP, FARTHEST_STEP);

/** Between the glyphs before a note, in staff spaces. */
const GAP = 0.2;

/** Small heads in parentheses before a note: where their parts stand, in staff spaces from the body's start. */
interface BendPrefixLayout {
  readonly accidentalX: number;
  readonly headX: number;
  readonly closeX: number;
  readonly width: number;
}

/** Null when no head is bent before the note. */
export function bendPrefixLayout(heads: readonly BendHead[], graceScale: number): BendPrefixLayout | null {
  const before = heads.filter((head) => head.at === "pre");
  if (before.length === 0) return null;
  const parenthesis = glyphAdvance("noteheadParenthesisLeft") + GAP;
  const accidental = Math.max(...before.map((head) => (head.accidental ? glyphAdvance(head.accidental) : 0)));
  const headX = parenthesis + (accidental > 0 ? (accidental + GAP) * graceScale : 0);
  const closeX = headX + glyphAdvance("noteheadBlack") * graceScale;
  return { accidentalX: parenthesis, headX, closeX, width: closeX + parenthesis };
}
