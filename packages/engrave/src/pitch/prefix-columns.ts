import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import type { PrefixGlyph, StaffBeat } from "../types/staff-beat.ts";
import { separateHeads } from "./separate-heads.ts";

/** Left of each glyph, in staff spaces. */
const GAP = 0.2;

interface Item {
  readonly glyph: GlyphName;
  readonly steps: number;
}

interface Column {
  /** Of its lowest ink so far. */
  bottom: number;
  width: number;
}

interface PackedGlyphs {
  /** In the order in which they were given. */
  readonly items: readonly PrefixGlyph[];
  /** Of all columns with their gaps. */
  readonly width: number;
}

const NOTHING: PackedGlyphs = { items: [], width: 0 };

/** The column of each item: the one nearest the heads where its ink meets no other. */
function columnsOf(items: readonly Item[]): { readonly columns: readonly Column[]; readonly of: number[] } {
  const columns: Column[] = [];
  const of: number[] = [];
  const fromTop = items.map((_, index) => index).sort((a, b) => items[a]!.steps - items[b]!.steps);
  for (const index of fromTop) {
    const { glyph, steps } = items[index]!;
    const { advance, bbox } = glyphMetrics(glyph);
    const free = columns.findIndex(({ bottom }) => bottom <= steps / 2 + bbox.y0);
    const chosen = free < 0 ? columns.length : free;
    columns[chosen] ??= { bottom: 0, width: 0 };
    const column = columns[chosen]!;
    column.bottom = steps / 2 + bbox.y1;
    column.width = Math.max(column.width, advance);
    of[index] = chosen;
  }
  return { columns, of };
}

/**
 * Packs accidentals or fingerings into as few columns as their ink allows, outwards from the heads. `before` is
 * the room that other signs take between them and the heads. All in staff spaces.
 */
export function packColumns(items: readonly Item[], before = 0): PackedGlyphs {
  if (items.length === 0) return NOTHING;
  const { columns, of } = columnsOf(items);
  const starts: number[] = [];
  let width = 0;
  for (const column of columns) {
    starts.push(before + width);
    width += column.width + GAP;
  }
  const packed = items.map(({ glyph, steps }, index) => ({
    glyph,
    steps,
    offset: starts[of[index]!]! + GAP + glyphMetrics(glyph).advance,
  }));
  return { items: packed, width };
}

/** What stands before the heads of one beat, or of all beats of a column. */
interface Prefix {
  readonly accidentals: readonly PrefixGlyph[];
  readonly accidentalWidth: number;
  readonly fingerings: readonly PrefixGlyph[];
  /** Of all but the accidentals. */
  readonly prefixWidth: number;
}

/**
 * Places everything before the heads, from them outwards: the parenthesis of a ghost note, accidentals,
 * fingerings and the block of pre-bent heads.
 */
export function buildPrefix(
  accidentals: readonly Item[],
  fingerings: readonly Item[],
  ghostWidth: number,
  bentWidth: number,
): Prefix {
  const signs = packColumns(accidentals, ghostWidth);
  const fingers = packColumns(fingerings, ghostWidth + signs.width);
  return {
    accidentals: signs.items,
    accidentalWidth: signs.width,
    fingerings: fingers.items,
    prefixWidth: fingers.width + ghostWidth + bentWidth,
  };
}

const hasPrefix = (beat: StaffBeat): boolean => beat.prefixWidth + beat.accidentalWidth > 0;

/** The part of a beat's prefix that pre-bent heads take. */
function bentWidthOf({ prefixWidth, suffixWidth, fingerings }: StaffBeat): number {
  return Math.max(0, prefixWidth - suffixWidth - packColumns(fingerings).width);
}

/** Packs the accidentals and fingerings of several voices together, so that their heads stand below each other. */
function alignPrefixes(staffBeats: readonly StaffBeat[]): readonly StaffBeat[] {
  if (!staffBeats.some(hasPrefix)) return staffBeats;
  const joint = buildPrefix(
    staffBeats.flatMap((beat) => beat.accidentals),
    staffBeats.flatMap((beat) => beat.fingerings),
    Math.max(...staffBeats.map((beat) => beat.suffixWidth)),
    Math.max(...staffBeats.map(bentWidthOf)),
  );
  const accidentals = [...joint.accidentals];
  const fingerings = [...joint.fingerings];
  return staffBeats.map((beat) => ({
    ...beat,
    accidentals: accidentals.splice(0, beat.accidentals.length),
    fingerings: fingerings.splice(0, beat.fingerings.length),
    accidentalWidth: joint.accidentalWidth,
    prefixWidth: joint.prefixWidth,
  }));
}

/**
 * Lets the voices of a column share the room before their heads, and keeps the heads apart. Beats without heads
 * stay as they are, and so does a column with only one beat that has any.
 */
export function alignStaffPrefixes(
  staffBeats: readonly (StaffBeat | undefined)[],
  isPercussion: boolean,
): readonly (StaffBeat | undefined)[] {
  if (staffBeats.length < 2) return staffBeats;
  const played = staffBeats.filter((beat) => beat !== undefined).filter((beat) => beat.heads.length > 0);
  if (played.length < 2) return staffBeats;
  const aligned = separateHeads(alignPrefixes(played), isPercussion);
  return staffBeats.map((beat) => aligned[played.indexOf(beat!)] ?? beat);
}
