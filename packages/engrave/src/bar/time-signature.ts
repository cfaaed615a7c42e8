import type { TimeSignature } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyph } from "../draw.ts";
import { staffCenter } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import type { StaffBarContext } from "../types/context.ts";
import type { TimeSignatureLayout } from "../types/furniture.ts";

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

const digitGlyphsOf = (text: string): GlyphName[] =>
  Array.from(text).flatMap((character) => DIGITS[Number.parseInt(character, 10)] ?? []);

/** Staff spaces taken by a number. */
function digitsWidth(text: string): number {
  let width = 0;
  for (const name of digitGlyphsOf(text)) width += glyphAdvance(name);
  return width;
}

/** Staves of few lines have smaller digits, two of which fill the staff. */
const digitScale = (lineCount: number) => Math.min(1, Math.max(1, lineCount - 1) / 4);

function symbolOf({ numerator, denominator }: TimeSignature, isCommon: boolean) {
  if (isCommon && numerator === 4 && denominator === 4) return "common";
  return isCommon && numerator === 2 && denominator === 2 ? "cut" : "digits";
}

const bodyWidthOf = ({
  symbol,
  numerator,
  denominator,
}: Pick<TimeSignatureLayout, "symbol" | "numerator" | "denominator">) =>
  symbol === "digits"
    ? Math.max(digitsWidth(numerator), digitsWidth(denominator))
    : glyphAdvance(SYMBOLS[symbol]);

/** The time signature of a bar; null where it does not change. */
export function measureTimeSignature(
  context: Pick<StaffBarContext, "timeSignature" | "lineCount" | "masterBar">,
): TimeSignatureLayout | null {
  const { showTimeSignature, timeSignatureCommon, isFreeTime } = context.masterBar.context;
  if (!showTimeSignature) return null;
  const signature = {
    symbol: symbolOf(context.timeSignature, timeSignatureCommon),
    numerator: String(context.timeSignature.numerator),
    denominator: String(context.timeSignature.denominator),
  } as const;
  const parentheses = isFreeTime ? glyphAdvance("timeSigParensLeft") + glyphAdvance("timeSigParensRight") : 0;
  const scale = digitScale(context.lineCount);
  return {
    ...signature,
    parenthesized: isFreeTime,
    scale,
    width: (bodyWidthOf(signature) + parentheses) * scale,
  };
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
