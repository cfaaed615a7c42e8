import {
  byWord,
  type Clef,
  isSameValue,
  type MasterBarModel,
  type Ottava,
  type TimeSignature,
} from "@quavrelle/model";
import { type GlyphName, glyphAdvance, glyphMetrics, type Primitive } from "@quavrelle/paint";
import { glyph } from "../draw.ts";
import {
  accidentalGlyph,
  clefSteps,
  keySignatureNaturalSteps,
  keySignatureSteps,
} from "../pitch/accidentals.ts";
import { barLineReach, staffCenter, staffHeight, stepsY } from "../staves.ts";
import type { AlignedStaff, PlacedPrefix } from "../types/aligned.ts";
import type { ClefContext, StaffBarContext, StaffGeometry, WrittenTimeSignature } from "../types/context.ts";
import type {
  ClefLayout,
  CourtesyLayout,
  KeySignatureLayout,
  StandardPrefixLayout,
  TimeSignatureLayout,
} from "../types/measured.ts";
import type { Reach } from "./extent.ts";

/**
 * Clef and key signature of a bar of standard notation. Inside a system only what changes is shown, and a new
 * clef repeats the key.
 */
export function measureStandardPrefix(context: ClefContext, lineCount: number): StandardPrefixLayout {
  const clef = measureClef(context.clef, context.clefOttava, lineCount);
  const keySignature = measureKeySignature(context.clef, context.keySignature, context.previousKeySignature);
  const clefInSystem =
    context.previousClef !== context.clef || context.previousClefOttava !== context.clefOttava;
  const keySignatureInSystem = clefInSystem || context.keySignature !== context.previousKeySignature;
  return {
    clef,
    keySignature,
    clefInSystem,
    keySignatureInSystem,
    width: (clefInSystem ? clef.width : 0) + (keySignatureInSystem ? keySignature.width : 0),
    widthAtSystemHead: clef.width + keySignature.width,
  };
}

/** What clef and key signature take on top at the head of a system. */
export const standardPrefixLeadWidth = (prefix: StandardPrefixLayout): number =>
  Math.max(0, prefix.widthAtSystemHead - prefix.width);

/** The next bar's key signature; null when it stays the same. */
export function measureCourtesyKeySignature(context: ClefContext): KeySignatureLayout | null {
  const { clef, keySignature, nextKeySignature } = context;
  if (nextKeySignature === undefined || nextKeySignature === keySignature) return null;
  const { accidentals, width } = measureKeySignature(clef, nextKeySignature, keySignature);
  return accidentals.length > 0 ? { accidentals, width: width + COURTESY_GAP } : null;
}

function measureClef(clef: Clef, ottava: Ottava | undefined, lineCount: number): ClefLayout {
  const combined = ottava && OTTAVA_CLEFS.get(`${clef}:${ottava}`);
  const name = combined ?? CLEFS.get(clef) ?? "gClef";
  return {
    glyph: name,
    ottava: ottava && !combined ? (OTTAVA_MARKS.get(ottava) ?? null) : null,
    steps: clefSteps(clef, lineCount),
    width: glyphAdvance(name) + CLEF_GAP,
  };
}

const CLEFS = byWord<Clef, GlyphName>({
  g2: "gClef",
  f4: "fClef",
  c3: "cClef",
  c4: "cClef",
  neutral: "unpitchedPercussionClef1",
});

/** The clefs that have a glyph of their own with the ottava mark in it. */
const OTTAVA_CLEFS: ReadonlyMap<string, GlyphName> = new Map([
  ["g2:15ma", "gClef15ma"],
  ["g2:8va", "gClef8va"],
  ["g2:8vb", "gClef8vb"],
  ["g2:15mb", "gClef15mb"],
  ["f4:15ma", "fClef15ma"],
  ["f4:8va", "fClef8va"],
  ["f4:8vb", "fClef8vb"],
  ["f4:15mb", "fClef15mb"],
  ["c3:8vb", "cClef8vb"],
  ["c4:8vb", "cClef8vb"],
]);

const OTTAVA_MARKS = byWord<Ottava, { readonly glyph: GlyphName; readonly above: boolean }>({
  "15ma": { glyph: "clef15", above: true },
  "8va": { glyph: "clef8", above: true },
  "8vb": { glyph: "clef8", above: false },
  "15mb": { glyph: "clef15", above: false },
});

/** The accidentals of a key, then the naturals that cancel the key before it. */
function measureKeySignature(clef: Clef, key: number, previousKey: number): KeySignatureLayout {
  const sign = accidentalGlyph(key > 0 ? 1 : -1)!;
  const accidentals = [
    ...keySignatureSteps(clef, key).map((steps) => ({ glyph: sign, steps })),
    ...keySignatureNaturalSteps(clef, key, previousKey).map((steps) => ({
      glyph: "accidentalNatural" as const,
      steps,
    })),
  ];
  let width = 0;
  for (const accidental of accidentals) width += glyphAdvance(accidental.glyph) + ACCIDENTAL_GAP;
  return { accidentals, width };
}

/** Staff spaces after a clef, after each accidental of a key, and after a courtesy signature. */
const CLEF_GAP = 1;
const ACCIDENTAL_GAP = 0.2;
const COURTESY_GAP = 1;

/** How far the accidentals of a key signature reach above the staff, in staff spaces. */
export function keySignatureRise({ keySignature }: StandardPrefixLayout): number {
  let rise = 0;
  for (const { glyph: name, steps } of keySignature.accidentals) {
    rise = Math.max(rise, -(steps / 2 + glyphMetrics(name).bbox.y0));
  }
  return rise;
}

/**
 * How far the clefs, key signatures and bar lines of a system reach above and below their staff, in staff spaces.
 * Takes the prefix of each of its bars.
 */
export function prefixReach(prefixes: readonly (StandardPrefixLayout | null)[], lineCount: number): Reach {
  let above = barLineReach(lineCount);
  let below = above;
  for (const [position, prefix] of prefixes.entries()) {
    if (!prefix || (position > 0 && !prefix.keySignatureInSystem)) continue;
    for (const { glyph: name, steps } of [prefix.clef, ...prefix.keySignature.accidentals]) {
      const { bbox } = glyphMetrics(name);
      above = Math.max(above, -(steps / 2 + bbox.y0));
      below = Math.max(below, steps / 2 + bbox.y1 - (lineCount - 1));
    }
  }
  return { above, below };
}

/** What of a prefix shows where the bar stands. */
export function placePrefix(
  layout: StandardPrefixLayout | null,
  atSystemHead: boolean,
  pxPerSpace: number,
): PlacedPrefix | null {
  return (
    layout && {
      layout,
      showClef: atSystemHead || layout.clefInSystem,
      showKeySignature: atSystemHead || layout.keySignatureInSystem,
      width: (atSystemHead ? layout.widthAtSystemHead : layout.width) * pxPerSpace,
    }
  );
}

/** Clef and key signature in the room that begins at x. */
export function emitStandardPrefix(
  prefix: PlacedPrefix | null,
  x: number,
  staff: AlignedStaff,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!prefix) return [];
  const { clef, keySignature } = prefix.layout;
  const clefX = x + BAR_LINE_GAP * pxPerSpace;
  const keyX = clefX + (prefix.showClef ? clef.width * pxPerSpace : 0);
  return [
    ...(prefix.showClef ? emitClef(clef, clefX, staff, pxPerSpace) : []),
    ...(prefix.showKeySignature ? emitKeySignature(keySignature, keyX, staff, pxPerSpace) : []),
  ];
}

/** Keeps a clef off the bar line, at the cost of the gaps that follow. */
const BAR_LINE_GAP = 0.5;

/** The next bar's signatures, ending at `rightX`. */
export function emitCourtesy(
  { key, time }: CourtesyLayout,
  rightX: number,
  staff: AlignedStaff,
  px: number,
): readonly Primitive[] {
  const keyRight = rightX - courtesyTimeWidth(time) * px;
  return [
    ...(key ? emitKeySignature(key, keyRight - key.width * px, staff, px) : []),
    ...emitTimeSignature(time, rightX - COURTESY_GAP * px, staff, px),
  ];
}

/** What the next bar's signatures take at the end of a system, in staff spaces. */
export const courtesyWidthOf = ({ key, time }: CourtesyLayout): number =>
  (key?.width ?? 0) + courtesyTimeWidth(time);

const courtesyTimeWidth = (time: TimeSignatureLayout | null): number =>
  time ? time.width + COURTESY_GAP : 0;

function emitClef(clef: ClefLayout, x: number, staff: AlignedStaff, px: number): Primitive[] {
  const y = stepsY(staff, clef.steps);
  const primitives = [glyph(clef.glyph, x, y, px)];
  if (clef.ottava) {
    const center = x + ((glyphAdvance(clef.glyph) - glyphAdvance(clef.ottava.glyph)) / 2) * px;
    const distance = (clef.ottava.above ? -OTTAVA_DISTANCE : OTTAVA_DISTANCE) * px;
    primitives.push(glyph(clef.ottava.glyph, center, y + distance, px));
  }
  return primitives;
}

/** How far a separate ottava mark stands off its clef. */
const OTTAVA_DISTANCE = 3.5;

function emitKeySignature(
  { accidentals }: KeySignatureLayout,
  x: number,
  staff: AlignedStaff,
  px: number,
): Primitive[] {
  let left = x;
  return accidentals.map((accidental) => {
    const primitive = glyph(accidental.glyph, left, stepsY(staff, accidental.steps), px);
    left += (glyphAdvance(accidental.glyph) + ACCIDENTAL_GAP) * px;
    return primitive;
  });
}

/** The time signature of a bar; null where it does not change. */
export function measureTimeSignature(
  context: Pick<StaffBarContext, "timeSignature" | "lineCount" | "masterBar">,
): TimeSignatureLayout | null {
  const { showTimeSignature, timeSignatureCommon, isFreeTime } = context.masterBar.context;
  if (!showTimeSignature) return null;
  const { timeSignature, lineCount } = context;
  return layoutOf({ timeSignature, isCommon: timeSignatureCommon, isFreeTime }, lineCount);
}

/** The next bar's time signature, shown where a system ends before it; null where it does not change. */
export const measureCourtesyTimeSignature = ({
  masterBar,
  lineCount,
}: Pick<StaffBarContext, "lineCount" | "masterBar">): TimeSignatureLayout | null =>
  masterBar.context.nextTimeSignature ? layoutOf(masterBar.context.nextTimeSignature, lineCount) : null;

function layoutOf(
  { timeSignature, isCommon, isFreeTime }: WrittenTimeSignature,
  lineCount: number,
): TimeSignatureLayout {
  const signature = {
    symbol: symbolOf(timeSignature, isCommon),
    numerator: String(timeSignature.numerator),
    denominator: String(timeSignature.denominator),
  } as const;
  const parentheses = isFreeTime ? glyphAdvance("timeSigParensLeft") + glyphAdvance("timeSigParensRight") : 0;
  const scale = digitScale(lineCount);
  return {
    ...signature,
    parenthesized: isFreeTime,
    scale,
    width: (bodyWidthOf(signature) + parentheses) * scale,
  };
}

/** How far a time signature reaches above its staff and below it, in staff spaces. */
export const timeSignatureReach = (
  signature: TimeSignatureLayout | null,
  { lineCount, lineGap }: StaffGeometry,
): number =>
  signature ? Math.max(0, signature.scale * (lineGap + 1) - staffHeight(lineCount, lineGap) / 2) : 0;

/** By bar, whether a metre that is in force already is written anew because it becomes a C. */
export function becomesCommon(
  masterBars: readonly MasterBarModel[],
  signatures: readonly TimeSignature[],
): readonly boolean[] {
  let isCommon = false;
  return masterBars.map(({ timeSignatureCommon = false }, bar) => {
    const signature = signatures[bar]!;
    const isNew = !isSameValue(signature, signatures[bar - 1]);
    const becomes = !isNew && !isCommon && symbolOf(signature, timeSignatureCommon) !== "digits";
    if (isNew || becomes) isCommon = timeSignatureCommon;
    return becomes;
  });
}

function symbolOf({ numerator, denominator }: TimeSignature, isCommon: boolean) {
  if (isCommon && numerator === 4 && denominator === 4) return "common";
  return isCommon && numerator === 2 && denominator === 2 ? "cut" : "digits";
}

/**
 * Staves of three and four lines have smaller digits, two of which fill the staff. Where they would be too small to
 * read they stand above and below it in full size.
 */
const digitScale = (lineCount: number) => (lineCount < 3 ? 1 : Math.min(1, (lineCount - 1) / 4));

const bodyWidthOf = ({
  symbol,
  numerator,
  denominator,
}: Pick<TimeSignatureLayout, "symbol" | "numerator" | "denominator">) =>
  symbol === "digits"
    ? Math.max(digitsWidth(numerator), digitsWidth(denominator))
    : glyphAdvance(SYMBOLS[symbol]);

/** Staff spaces taken by a number. */
function digitsWidth(text: string): number {
  let width = 0;
  for (const name of digitGlyphsOf(text)) width += glyphAdvance(name);
  return width;
}

/** A time signature that ends at `rightX`. */
export function emitTimeSignature(
  layout: TimeSignatureLayout | null,
  rightX: number,
  staff: AlignedStaff,
  pxPerSpace: number,
): readonly Primitive[] {
  if (!layout) return [];
  const size = pxPerSpace * layout.scale;
  const width = bodyWidthOf(layout) * size;
  const middle = staffCenter(staff);
  const distance = layout.scale * staff.lineGap;
  const left = rightX - layout.width * pxPerSpace;
  const x = left + (layout.parenthesized ? glyphAdvance("timeSigParensLeft") * size : 0);
  return [
    ...(layout.parenthesized ? [glyph("timeSigParensLeft", left, middle, size)] : []),
    ...(layout.symbol === "digits"
      ? [
          ...emitDigits(layout.numerator, x, width, middle - distance, size),
          ...emitDigits(layout.denominator, x, width, middle + distance, size),
        ]
      : [glyph(SYMBOLS[layout.symbol], x, middle, size)]),
    ...(layout.parenthesized ? [glyph("timeSigParensRight", x + width, middle, size)] : []),
  ];
}

/** A number centred between x and x + width; `size` is in px per staff space. */
export function emitDigits(text: string, x: number, width: number, y: number, size: number): Primitive[] {
  let left = x + (width - digitsWidth(text) * size) / 2;
  return digitGlyphsOf(text).map((name) => {
    const primitive = glyph(name, left, y, size);
    left += glyphAdvance(name) * size;
    return primitive;
  });
}

const digitGlyphsOf = (text: string): GlyphName[] =>
  Array.from(text).flatMap((character) => DIGITS[Number.parseInt(character, 10)] ?? []);

const DIGITS: readonly GlyphName[] = [
  "timeSig0",
  "timeSig1",
  "timeSig2",
  "timeSig3",
  "timeSig4",
  "timeSig5",
  "timeSig6",
  "timeSig7",
  "timeSig8",
  "timeSig9",
];

const SYMBOLS = { common: "timeSigCommon", cut: "timeSigCutCommon" } as const;
