import type { TextPrimitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { textWidth } from "../text.ts";
import { LABEL_LINE } from "./reach.ts";
import { bendValueText } from "./values.ts";

/** The values at one arrowhead, from the lowest up. */
export interface BendLabel {
  readonly texts: readonly string[];
  readonly x: number;
  readonly halfWidth: number;
  /** The lower edge of the lowest value. */
  readonly bottom: number;
  readonly top: number;
}

/** A stack of values over the higher end of a bend's arrow. */
export function bendLabelOf(
  values: readonly number[],
  x: number,
  highestY: number,
  metrics: EngraveMetrics,
  px: number,
): BendLabel {
  const size = metrics.effectTextSize * px;
  const texts = values.map(bendValueText).filter((value) => value !== "");
  const widths = texts.map((value) => textWidth(value, size, metrics.textAdvanceRatios));
  const bottom = highestY - metrics.bendLabelPadding * px;
  const height = size * (1 + (texts.length - 1) * LABEL_LINE);
  return { texts, x, halfWidth: Math.max(0, ...widths) / 2, bottom, top: bottom - height };
}

/** How often labels that were pushed apart may push their neighbours. */
const ROUNDS = 8;

/** The places of the labels, moved sideways where they would cover each other. */
function separate(labels: readonly BendLabel[], gap: number): readonly number[] {
  const xs = labels.map((label) => label.x);
  for (let round = 0; round < ROUNDS; round += 1) {
    let hasMoved = false;
    for (const [right, b] of labels.entries()) {
      for (const [left, a] of labels.slice(0, right).entries()) {
        const overlap = a.halfWidth + b.halfWidth + gap - (xs[right]! - xs[left]!);
        if (a.top >= b.bottom || b.top >= a.bottom || overlap <= 1e-9) continue;
        xs[left]! -= overlap / 2;
        xs[right]! += overlap / 2;
        hasMoved = true;
      }
    }
    if (!hasMoved) break;
  }
  return xs;
}

export function emitBendLabels(
  labels: readonly BendLabel[],
  metrics: EngraveMetrics,
  px: number,
): readonly TextPrimitive[] {
  const size = metrics.effectTextSize * px;
  const shown = labels.filter((label) => label.texts.length > 0).sort((a, b) => a.x - b.x);
  const xs = separate(shown, 0.4 * px);
  return shown.flatMap(({ texts, bottom }, index) =>
    texts.map((value, line) =>
      text(value, xs[index]!, bottom - size / 2 - line * LABEL_LINE * size, size, "middle"),
    ),
  );
}
