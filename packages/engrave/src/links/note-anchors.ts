import type { StemDirection } from "@quavrelle/model";
import { type GlyphPrimitive, glyphAdvance } from "@quavrelle/paint";
import { emitDots, prefixInk } from "../bar/cells.ts";
import { fretMainWidth, fretOffset, fretRunWidth } from "../bar/frets.ts";
import { glyphHeight, glyphInk, type Ink } from "../draw.ts";
import { bodyX, headCenterX } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads, stepsY, stringY } from "../staves.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { ColumnCell, TickColumn } from "../types/measured.ts";

/**
 * A notehead or fret, where arcs, slides and bends may begin or end. A tied note whose fret is not shown has its place
 * on the string. Pixels.
 */
export interface NoteAnchor {
  /** Its centre. */
  readonly x: number;
  readonly y: number;
  readonly halfWidth: number;
  /** Where slides into it end. On a string other voices' frets may stand before it. */
  readonly left: number;
  /** Behind the fret which sounds, and other voices' frets. */
  readonly end: number;
  /** Where slides and bends begin: behind the dots, too, which they would cross out. */
  readonly lineStart: number;
  /** Where ties and slurs begin, by their side: at the note, or behind the dots that stand there. */
  readonly arcStart: { readonly up: number; readonly down: number };
  readonly halfHeight: number;
  readonly stemDirection: StemDirection;
  /** Where the beat's accidentals begin, when it has any. */
  readonly preNotesX: number | undefined;
  /** What its tie must not cross out before it: the beat's fingers and accidentals. */
  readonly signs: readonly Ink[];
}

export type NoteAnchorLookup = (
  voiceIndex: number,
  beatIndex: number,
  /** `noteLineOf` the note. */
  string: number,
  /** Undefined for a note of the beat itself. */
  graceIndex?: number,
) => NoteAnchor | undefined;

/** Finds the notes of one staff bar where they were drawn. */
export function noteAnchorLookup(
  staffBar: StaffBarLayout,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): NoteAnchorLookup {
  return (voiceIndex, beatIndex, string, graceIndex) => {
    for (const placed of staffBar.columns) {
      for (const cell of placed.column.cells) {
        const isNote =
          cell.voiceIndex === voiceIndex &&
          cell.beatIndex === beatIndex &&
          (cell.isGrace ? cell.graceIndex : undefined) === graceIndex;
        if (!isNote) continue;
        const x = bodyX(placed, pxPerSpace);
        const size = cell.isGrace ? pxPerSpace * metrics.graceScale : pxPerSpace;
        const note = drawsNoteheads(staff.kind)
          ? headAnchor(cell, x, string, staff, size)
          : fretAnchor(cell, placed.column, x, string, staff, metrics, size);
        if (!note) return undefined;
        const dots = emitDots(cell, x, staff, metrics, size);
        const behind = (passed: readonly GlyphPrimitive[]) =>
          passed.map((dot) => glyphInk(dot).right + DOT_GAP * size);
        const arcStart = (isInWay: (dot: GlyphPrimitive) => boolean) =>
          Math.max(note.x + note.halfWidth, ...behind(dots.filter(isInWay)));
        return {
          ...note,
          lineStart: Math.max(note.end, ...behind(dots)),
          arcStart: { up: arcStart(({ y }) => y < note.y), down: arcStart(({ y }) => y > note.y) },
        };
      }
    }
    return undefined;
  };
}

/** Behind an augmentation dot, in staff spaces. */
const DOT_GAP = 0.2;

type PlacedNote = Omit<NoteAnchor, "lineStart" | "arcStart">;

/** `size` is the number of pixels of a staff space at the size of the cell's notes. */
function headAnchor(
  cell: ColumnCell,
  x: number,
  string: number,
  staff: AlignedStaff,
  size: number,
): PlacedNote | undefined {
  const head = cell.heads.find((candidate) => candidate.string === string);
  if (!head) return undefined;
  const middle = headCenterX(cell, head, x, cell.stemDirection, size);
  const halfWidth = (glyphAdvance(head.glyph) * size) / 2;
  return {
    x: middle,
    y: stepsY(staff, head.steps),
    halfWidth,
    left: middle - halfWidth,
    end: middle + halfWidth,
    halfHeight: (glyphHeight(head.glyph) * size) / 2,
    stemDirection: cell.stemDirection,
    preNotesX: cell.prefixWidth + cell.accidentalWidth > 0 ? x : undefined,
    signs: prefixInk(cell, x, staff, size),
  };
}

function fretAnchor(
  cell: ColumnCell,
  { cells }: TickColumn,
  x: number,
  string: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  size: number,
): PlacedNote | undefined {
  const fret = cell.frets.find((candidate) => candidate.string === string);
  if (!fret && (cell.isGrace || cell.isRest)) return undefined;
  const halfWidth = fret ? (fretMainWidth(fret, metrics) * size) / 2 : 0;
  const middle = fret
    ? x + fretOffset(fret, cell.fretAxisWidth, metrics) * size + halfWidth
    : x + (cell.fretAxisWidth * size) / 2;
  const left = middle - halfWidth;
  const end = fret ? left + fretRunWidth(fret, metrics) * size : middle;
  const beside = cells.flatMap(({ frets }) =>
    frets.flatMap((other) => (other.string === string && other.beside ? [other.beside] : [])),
  );
  return {
    x: middle,
    y: stringY(staff, string),
    halfWidth,
    left: Math.min(left, ...beside.map((other) => x + other.left * size)),
    end: Math.max(end, ...beside.map((other) => x + (other.left + other.width) * size)),
    halfHeight: (metrics.tabTextSize * size) / 2,
    stemDirection: cell.stemDirection,
    preNotesX: undefined,
    signs: [],
  };
}
