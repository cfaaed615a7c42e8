import type { BarLineStyle } from "@quavrelle/model";
import type { EngraveMetrics } from "../metrics.ts";
import type { MasterBarContext } from "../types/context.ts";
import type { BarLinePart, BarLinePartKind, BarLineSpec, BarLines } from "../types/furniture.ts";
import type { MeasuredBar } from "../types/measured-bar.ts";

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

/** The sign that a bar begins with. */
function resolveLeftSign(
  bar: Pick<MasterBarContext, "barLineLeft" | "repeatStart">,
  atSystemHead: boolean,
): BarLineStyle {
  if (bar.barLineLeft) return bar.barLineLeft;
  if (bar.repeatStart) return "heavyLight";
  return atSystemHead ? "regular" : "none";
}

function partWidth(kind: BarLinePartKind, metrics: EngraveMetrics): number {
  if (kind === "thick") return metrics.barLineHeavyThickness;
  return kind === "repeatDots" ? metrics.repeatDotWidth : metrics.barLineThickness;
}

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

/** A sign that a file spells in its own way is drawn as a regular one. */
const ruleOf = (sign: BarLineStyle) => (Object.hasOwn(SIGNS, sign) ? SIGNS[sign] : SIGNS.regular);
const partsOf = (sign: BarLineStyle) => ruleOf(sign).parts;

/** What is left of a sign whose first part stands at the end of the bar before, as far from it as ever. */
function withoutFirstPart({ sign, parts, width }: BarLineSpec): BarLineSpec {
  const drawn = parts[0]?.width ?? 0;
  const rest = parts.slice(1).map((part) => ({ ...part, offset: part.offset - drawn }));
  return { sign, parts: rest, width: width - drawn };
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

/** A single thin line. */
export const plainLine = (metrics: EngraveMetrics): BarLineSpec => toSpec("regular", ["thin"], metrics);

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

/** What the left line takes on top at the head of a system. */
export function leadWidthOf({ left, leftAtSystemHead }: BarLines): number {
  return Math.max(0, leftAtSystemHead.width - (left?.width ?? 0));
}
