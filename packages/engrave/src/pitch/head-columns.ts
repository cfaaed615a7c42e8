import type { StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import { headWidthOf } from "../heads.ts";
import type { NoteHead, PrefixGlyph, StaffBeat } from "../types/measured.ts";

/** Gives every beat its stem direction, and moves heads a second apart to the other side of the stem. */
export function applyDisplacements(
  staffBeats: readonly StaffBeat[],
  directionOf: (staffBeat: StaffBeat) => StemDirection,
): readonly StaffBeat[] {
  return staffBeats.map((staffBeat) => {
    const direction = directionOf(staffBeat);
    const heads = staffBeat.heads.length < 2 ? staffBeat.heads : displaceHeads(staffBeat, direction);
    if (heads !== staffBeat.heads) return { ...staffBeat, direction, heads, headWidth: headWidthOf(heads) };
    return direction === staffBeat.direction ? staffBeat : { ...staffBeat, direction };
  });
}

/** The heads, each in the first column where none is a second or less away. */
function displaceHeads({ heads, accidentals }: StaffBeat, direction: StemDirection): readonly NoteHead[] {
  const sign = direction === "up" ? -1 : 1;
  // Of two heads on one line, the first stands left, as its accidental does.
  const inOrder = direction === "up" || accidentals.length < 2 ? heads : heads.toReversed();
  const fromFoot = inOrder.toSorted((a, b) => sign * (a.steps - b.steps));
  const displaced = new Map<NoteHead, number>();
  /** The last head of each column. */
  const ends: number[] = [];
  for (const head of fromFoot) {
    const free = ends.findIndex((steps) => Math.abs(head.steps - steps) > 1);
    const column = free < 0 ? ends.length : free;
    ends[column] = head.steps;
    if (column > 0) displaced.set(head, column);
  }
  if (displaced.size === 0) return heads;
  return heads.map((head) => (displaced.has(head) ? { ...head, column: displaced.get(head)! } : head));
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
  const isCrossed = !isPercussion && played.some((up) => played.some((down) => crosses(up, down)));
  const fromLeft = played.toSorted((a, b) => rankOf(a, isCrossed) - rankOf(b, isCrossed));
  const aligned = separateHeads(alignPrefixes(fromLeft), isCrossed);
  return staffBeats.map((beat) => aligned[fromLeft.indexOf(beat!)] ?? beat);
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
 * Whether two voices can be read from one head: a later one with its own accidental is another pitch, and whole
 * notes have no stems that would tell of two.
 */
const sharesHead = (head: NoteHead, later: NoteHead, { accidentals }: StaffBeat): boolean =>
  head.glyph !== "noteheadWhole" &&
  head.steps === later.steps &&
  head.glyph === later.glyph &&
  !accidentals.some(({ steps }) => steps === later.steps);

const collides = (a: StaffBeat, b: StaffBeat): boolean => {
  const [beat, later] = a.voiceIndex < b.voiceIndex ? [a, b] : [b, a];
  return beat.heads.some((head) =>
    later.heads.some((other) => Math.abs(head.steps - other.steps) <= 1 && !sharesHead(head, other, later)),
  );
};

/** Whether voices cross: the stem of each would run along the heads of the other, and read as that of a chord. */
const crosses = (up: StaffBeat, down: StaffBeat): boolean =>
  up.direction === "up" &&
  down.direction === "down" &&
  up.heads.some((head) => down.heads.some((other) => head.steps > other.steps));

const moved = (glyphs: readonly PrefixGlyph[], shift: number): readonly PrefixGlyph[] =>
  glyphs.map((glyph) => ({ ...glyph, offset: glyph.offset + shift }));

/** Moves the heads to the right, and leaves what stands before them where it is. */
const moveHeads = (beat: StaffBeat, shift: number): StaffBeat => ({
  ...beat,
  accidentals: moved(beat.accidentals, shift),
  fingerings: moved(beat.fingerings, shift),
  prefixWidth: beat.prefixWidth + shift,
});

/**
 * Heads of different voices a second apart would cover each other: those with their stem down then stand right
 * of the others, so that the stems meet. Where voices cross they stand left of them, so that the stems keep apart;
 * but drums that sound together stand below each other, whoever plays them. Unless they cross, a dotted voice stands
 * right of one without dots, which would seem to have them.
 */
const rankOf = ({ direction, dots }: StaffBeat, isCrossed: boolean): number =>
  isCrossed ? Number(direction === "up") : 2 * dots + Number(direction === "down");

/** Moves the heads of voices that would cover others to the right of them. The voices come from left to right. */
function separateHeads(staffBeats: readonly StaffBeat[], isCrossed: boolean): readonly StaffBeat[] {
  const shifts = new Map<StaffBeat, number>();
  for (const beat of staffBeats) {
    let shift = 0;
    for (const [placed, placedShift] of shifts) {
      const parentheses = placed.suffixWidth + beat.suffixWidth;
      if (collides(placed, beat) || (isCrossed && crosses(beat, placed))) {
        shift = Math.max(shift, placedShift + placed.headWidth + parentheses);
      }
    }
    shifts.set(beat, shift);
  }
  return staffBeats.map((beat) => {
    const shift = shifts.get(beat)!;
    return shift > 0 ? moveHeads(beat, shift) : beat;
  });
}

/** Fingers are read in print as well, from a music stand. */
export const FINGER_SIZE = 1.2;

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
function columnsOf(
  items: readonly Item[],
  size: number,
): { readonly columns: readonly Column[]; readonly of: number[] } {
  const columns: Column[] = [];
  const of: number[] = [];
  const fromTop = items.map((_, index) => index).sort((a, b) => items[a]!.steps - items[b]!.steps);
  for (const index of fromTop) {
    const { glyph, steps } = items[index]!;
    const { advance, bbox } = glyphMetrics(glyph);
    const free = columns.findIndex(({ bottom }) => bottom <= steps / 2 + bbox.y0 * size);
    const chosen = free < 0 ? columns.length : free;
    columns[chosen] ??= { bottom: 0, width: 0 };
    const column = columns[chosen]!;
    column.bottom = steps / 2 + bbox.y1 * size;
    column.width = Math.max(column.width, advance * size);
    of[index] = chosen;
  }
  return { columns, of };
}

/**
 * Packs accidentals or fingerings into as few columns as their ink allows, outwards from the heads. `before` is
 * the room that other signs take between them and the heads. All in staff spaces; `size` enlarges the glyphs.
 */
export function packColumns(items: readonly Item[], before = 0, size = 1): PackedGlyphs {
  if (items.length === 0) return NOTHING;
  const { columns, of } = columnsOf(items, size);
  const starts: number[] = [];
  let width = 0;
  for (const column of columns) {
    starts.push(before + width);
    width += column.width + GAP;
  }
  const packed = items.map(({ glyph, steps }, index) => ({
    glyph,
    steps,
    offset: starts[of[index]!]! + GAP + glyphMetrics(glyph).advance * size,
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
  // Those of one line stand in the order of their heads.
  const signs = packColumns(accidentals.toReversed(), ghostWidth);
  const besideLedgers = ledgerGapOf(fingerings, signs.width);
  const fingers = packColumns(fingerings, ghostWidth + signs.width + besideLedgers, FINGER_SIZE);
  return {
    accidentals: signs.items.toReversed(),
    accidentalWidth: signs.width,
    fingerings: fingers.items,
    prefixWidth: fingers.width + besideLedgers + beforeFingers(fingerings) + ghostWidth + bentWidth,
  };
}

/** What keeps fingers off the ledger lines of their heads where no accidental does. Staff spaces. */
const ledgerGapOf = (fingerings: readonly unknown[], accidentalWidth: number): number =>
  fingerings.length > 0 && accidentalWidth === 0 ? 0.2 : 0;

/** What keeps them off the notes and stems before them, in staff spaces. */
const beforeFingers = (fingerings: readonly unknown[]): number => (fingerings.length > 0 ? 0.3 : 0);

const hasPrefix = (beat: StaffBeat): boolean => beat.prefixWidth + beat.accidentalWidth > 0;

/** The part of a beat's prefix that pre-bent heads take. */
function bentWidthOf({ prefixWidth, suffixWidth, fingerings, accidentalWidth }: StaffBeat): number {
  const fingers =
    packColumns(fingerings, 0, FINGER_SIZE).width +
    ledgerGapOf(fingerings, accidentalWidth) +
    beforeFingers(fingerings);
  return Math.max(0, prefixWidth - suffixWidth - fingers);
}
