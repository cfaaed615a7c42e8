import type { BarLineStyle } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { glyph, line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { staffBottomOf, staffCenter } from "../staves.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { MasterBarContext } from "../types/context.ts";
import type { BarLinePart, BarLinePartKind, BarLineSpec, BarLines, MeasuredBar } from "../types/measured.ts";

/** The lines of a bar; inside a system the left one leaves out what the bar before has drawn. */
export function buildBarLines(bar: MasterBarContext, metrics: EngraveMetrics): BarLines {
  const head = resolveLeftSign(bar, true);
  const right = resolveRightSign(bar);
  return {
    left: buildLeftInSystem(bar, metrics),
    leftAtSystemHead: toSpec(
      head,
      bar.repeatStart ? [...partsOf(head), "repeatDots"] : partsOf(head),
      metrics,
    ),
    right: toSpec(right, bar.repeatCount > 0 ? ["repeatDots", ...partsOf(right)] : partsOf(right), metrics),
  };
}

function buildLeftInSystem(bar: MasterBarContext, metrics: EngraveMetrics): BarLineSpec | null {
  const sign = resolveLeftSign(bar, false);
  const previous = bar.previousBarLineRight;
  if (previous === sign) return null;
  const isMerged = previous !== undefined && ruleOf(sign).mergesWith.includes(previous);
  const whole = toSpec(sign, bar.repeatStart ? [...partsOf(sign), "repeatDots"] : partsOf(sign), metrics);
  const drawn = isMerged ? withoutFirstPart(whole) : whole;
  return drawn.parts.length > 0 ? drawn : null;
}

/** What is left of a sign whose first part stands at the end of the bar before, as far from it as ever. */
function withoutFirstPart({ sign, parts, width }: BarLineSpec): BarLineSpec {
  const drawn = parts[0]?.width ?? 0;
  const rest = parts.slice(1).map((part) => ({ ...part, offset: part.offset - drawn }));
  return { sign, parts: rest, width: width - drawn };
}

/** The sign that a bar begins with. */
function resolveLeftSign(
  bar: Pick<MasterBarContext, "barLineLeft" | "repeatStart">,
  atSystemHead: boolean,
): BarLineStyle {
  if (bar.barLineLeft) return bar.barLineLeft;
  if (bar.repeatStart) return "heavyLight";
  return atSystemHead ? "regular" : "none";
}

type RightSignInput = Pick<
  MasterBarContext,
  "barLineRight" | "repeatCount" | "isLast" | "isFreeTime" | "isDoubleBar"
>;

/** The sign that a bar ends with. */
export function resolveRightSign(bar: RightSignInput): BarLineStyle {
  if (bar.barLineRight) return bar.barLineRight;
  if (bar.repeatCount > 0 || bar.isLast) return "lightHeavy";
  if (bar.isFreeTime) return "dashed";
  return bar.isDoubleBar ? "lightLight" : "regular";
}

interface SignRule {
  readonly parts: readonly BarLinePartKind[];
  /** The signs at the end of the bar before that already draw this sign's first part. */
  readonly mergesWith: readonly BarLineStyle[];
}

const SIGNS: Readonly<Record<BarLineStyle, SignRule>> = {
  regular: { parts: ["thin"], mergesWith: ["heavyLight", "lightLight"] },
  heavy: { parts: ["thick"], mergesWith: ["lightHeavy", "heavyHeavy"] },
  heavyHeavy: { parts: ["thick", "thick"], mergesWith: ["lightHeavy", "heavy"] },
  heavyLight: { parts: ["thick", "thin"], mergesWith: ["lightHeavy", "heavy", "heavyHeavy"] },
  lightHeavy: { parts: ["thin", "thick"], mergesWith: ["heavyLight", "regular", "lightLight"] },
  lightLight: { parts: ["thin", "thin"], mergesWith: ["heavyLight", "regular"] },
  dashed: { parts: ["dashed"], mergesWith: [] },
  dotted: { parts: ["dotted"], mergesWith: [] },
  short: { parts: ["short"], mergesWith: [] },
  tick: { parts: ["tick"], mergesWith: [] },
  none: { parts: [], mergesWith: [] },
};

/** A sign that a file spells in its own way is drawn as a regular one. */
const ruleOf = (sign: BarLineStyle) => (Object.hasOwn(SIGNS, sign) ? SIGNS[sign] : SIGNS.regular);
const partsOf = (sign: BarLineStyle) => ruleOf(sign).parts;

function toSpec(sign: BarLineStyle, kinds: readonly BarLinePartKind[], metrics: EngraveMetrics): BarLineSpec {
  const parts: BarLinePart[] = [];
  let width = 0;
  for (const [index, kind] of kinds.entries()) {
    if (index > 0) {
      const besideDots = kind === "repeatDots" || kinds[index - 1] === "repeatDots";
      width += besideDots ? metrics.repeatDotSeparation : metrics.barLineSeparation;
    }
    const part = { kind, offset: width, width: partWidth(kind, metrics) };
    parts.push(part);
    width += part.width;
  }
  return { sign, parts, width };
}

function partWidth(kind: BarLinePartKind, metrics: EngraveMetrics): number {
  if (kind === "thick") return metrics.barLineHeavyThickness;
  return kind === "repeatDots" ? metrics.repeatDotWidth : metrics.barLineThickness;
}

/** A single thin line. */
const plainLine = (metrics: EngraveMetrics): BarLineSpec => toSpec("regular", ["thin"], metrics);

/** What the left line takes on top at the head of a system. */
export function leadWidthOf({ left, leftAtSystemHead }: BarLines): number {
  return Math.max(0, leftAtSystemHead.width - (left?.width ?? 0));
}

/**
 * What a repeat sign takes behind the signatures at the head of a system, in staff spaces: there only a thin line
 * stands before them. 0 for any other sign, and where no staff has signatures.
 */
export function repeatWidthAtSystemHead(staves: readonly MeasuredBar[], metrics: EngraveMetrics): number {
  const sign = staves[0]?.barLines.leftAtSystemHead;
  const isRepeat = sign?.parts.some((part) => part.kind === "repeatDots");
  const hasSignatures = staves.some(({ prefix, timeSignature }) => prefix || timeSignature);
  return sign && isRepeat && hasSignatures ? sign.width - metrics.barLineThickness : 0;
}

/** The height that a bar line covers at one staff: to its bottom line, or on to the next staff. */
export interface BarLineSpan {
  readonly top: number;
  readonly bottom: number;
  readonly staff: AlignedStaff;
}

/** The sign that a bar begins with. A repeat that opens a system follows its clefs, keys and time signatures. */
export function emitLeftBarLine(
  bar: AlignedBar,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  const { x, contentX, ornaments, repeatWidth } = bar;
  const { left } = ornaments;
  if (!left) return [];
  if (repeatWidth === 0) return emitBarLine(left, x, span, metrics, pxPerSpace);
  const signatureRight = contentX - bar.staffAt(0).barNumber.width - repeatWidth;
  return [
    ...emitBarLine(plainLine(metrics), x, span, metrics, pxPerSpace),
    ...emitBarLine(left, signatureRight + SIGNATURE_GAP * pxPerSpace, span, metrics, pxPerSpace),
  ];
}

/** Keeps a repeat sign off the signatures before it, at the cost of the room below the bar number. */
const SIGNATURE_GAP = 0.5;

/** What stands behind a bar in its system: nothing, a bar, or one that begins with a line. */
export type Following = "nothing" | "bar" | BarLinePartKind;

const OTHER_LINES: ReadonlySet<Following> = new Set(["thick", "dashed", "dotted", "short", "tick"]);

/**
 * The sign that a bar ends with. Thin lines give way to a thick one right behind them, which they would only make
 * thicker, and a plain line to one of another kind.
 */
export function emitRightBarLine(
  { x, width, ornaments }: AlignedBar,
  following: Following,
  span: BarLineSpan,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): Primitive[] {
  const { right } = ornaments;
  if (right.sign === "regular" && OTHER_LINES.has(following)) return [];
  if (right.sign === "lightLight" && following === "thick") return [];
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
    const overlap = STAFF_OVERLAP * pxPerSpace;
    const bottom = staffBottomOf(staves[index]!) - overlap;
    return line(center, bottom, center, staff.top + overlap, thickness, ROLE);
  });
}

/** How far lines from another staff reach into a staff, so that no gap shows between them and its own. Staff spaces. */
export const STAFF_OVERLAP = 0.25;

const ROLE = "barSeparator";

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
