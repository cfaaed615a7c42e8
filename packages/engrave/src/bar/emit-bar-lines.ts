import type { Primitive } from "@quavrelle/paint";
import { glyph, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf, staffCenter } from "../staff-places.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { BarLinePart, BarLineSpec } from "../types/furniture.ts";
import { plainLine } from "./bar-lines.ts";

/** The height that a bar line covers at one staff: to its bottom line, or on to the next staff. */
export interface BarLineSpan {
  readonly top: number;
  readonly bottom: number;
  readonly staff: AlignedStaff;
}

const ROLE = "barSeparator";

function dashedLine(
  x: number,
  width: number,
  { top, bottom }: BarLineSpan,
  metrics: EngraveMetrics,
  px: number,
) {
  const dashes: Primitive[] = [];
  const dash = metrics.dashedBarLineDashLength * px;
  const period = dash + metrics.dashedBarLineGapLength * px;
  for (let y = top; y < bottom && period > 0; y += period) {
    dashes.push(line(x, y, x, Math.min(y + dash, bottom), width, ROLE));
  }
  return dashes;
}

function dottedLine(x: number, width: number, { top, bottom, staff }: BarLineSpan): Primitive[] {
  const dots: Primitive[] = [];
  for (let y = top + staff.lineGap / 2; y < bottom && staff.lineGap > 0; y += staff.lineGap) {
    dots.push({
      kind: "rect",
      role: ROLE,
      x: x - width / 2,
      y: y - width / 2,
      width,
      height: width,
      filled: true,
      thickness: 0,
    });
  }
  return dots;
}

function emitPart(
  part: BarLinePart,
  x: number,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  px: number,
): Primitive[] {
  const { staff } = span;
  const width = part.width * px;
  const left = x + part.offset * px;
  const center = left + width / 2;
  const middle = staffCenter(staff);
  switch (part.kind) {
    case "thin":
    case "thick":
      return [line(center, span.top, center, span.bottom, width, ROLE)];
    case "dashed":
      return dashedLine(center, width, span, metrics, px);
    case "dotted":
      return dottedLine(center, width, span);
    case "short":
      return staff.lineCount <= 3
        ? []
        : [line(center, middle - staff.lineGap, center, middle + staff.lineGap, width, ROLE)];
    case "tick":
      return [
        line(center, staff.top - staff.lineGap / 2, center, staff.top + staff.lineGap / 2, width, ROLE),
      ];
    case "repeatDots": {
      const distance = staff.lineCount % 2 === 0 ? staff.lineGap : staff.lineGap / 2;
      return [
        glyph("repeatDot", left, middle - distance, px, ROLE),
        glyph("repeatDot", left, middle + distance, px, ROLE),
      ];
    }
  }
}

/** One bar line at one staff. */
function emitBarLine(
  spec: BarLineSpec,
  x: number,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  return spec.parts.flatMap((part) => emitPart(part, x, span, metrics, pxPerSpace));
}

/** Keeps a repeat sign off the signatures before it, at the cost of the room below the bar number. */
const SIGNATURE_GAP = 0.5;

/** The sign that a bar begins with. A repeat that opens a system follows its clefs, keys and time signatures. */
export function emitLeftBarLine(
  { x, contentX, ornaments, repeatWidth, staves }: AlignedBar,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  const { left } = ornaments;
  if (!left) return [];
  if (repeatWidth === 0) return emitBarLine(left, x, span, metrics, pxPerSpace);
  const signatureRight = contentX - (staves[0]?.barNumber.width ?? 0) - repeatWidth;
  return [
    ...emitBarLine(plainLine(metrics), x, span, metrics, pxPerSpace),
    ...emitBarLine(left, signatureRight + SIGNATURE_GAP * pxPerSpace, span, metrics, pxPerSpace),
  ];
}

/**
 * The sign that a bar ends with. A plain line gives way to a thick one right behind it, which it would only make
 * thicker.
 */
export function emitRightBarLine(
  { x, width, ornaments }: AlignedBar,
  isBeforeThickLine: boolean,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  const { right } = ornaments;
  if (right.sign === "regular" && isBeforeThickLine) return [];
  return emitBarLine(right, x + width - right.width * pxPerSpace, span, metrics, pxPerSpace);
}

/** Joins the staves of a system at its left edge. */
export function emitSystemBarLines(
  staves: readonly AlignedStaff[],
  x: number,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  const thickness = metrics.barLineThickness * pxPerSpace;
  return staves.slice(1).map((staff, index) => {
    const center = x + thickness / 2;
    return line(center, staffBottomOf(staves[index]!), center, staff.top, thickness, ROLE);
  });
}
