import type { BarNumberDisplay } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { type Ink, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff, PlacedBar, PlacedBarNumber } from "../types/aligned.ts";
import { AboveBand } from "../types/marks.ts";
import type { BarNumberLayout } from "../types/measured.ts";
import { bandOffset } from "./bands.ts";

/** The room for a bar's number, whichever it is. */
export function measureBarNumber(
  digits: number,
  display: BarNumberDisplay,
  metrics: EngraveMetrics,
): BarNumberLayout {
  const shown = digits * metrics.textAdvanceRatios.digit * metrics.barNumberSize + metrics.barNumberGap;
  const inSystem = display === "allBars";
  const atSystemHead = display !== "hide";
  return {
    inSystem,
    atSystemHead,
    width: inSystem ? shown : HIDDEN_WIDTH,
    widthAtSystemHead: atSystemHead ? shown : HIDDEN_WIDTH,
  };
}

/** A bar that does not show its number still keeps this much. */
const HIDDEN_WIDTH = 1;

/** What the number takes on top at the head of a system. */
export const barNumberLeadWidth = (layout: BarNumberLayout): number =>
  Math.max(0, layout.widthAtSystemHead - layout.width);

export function placeBarNumber(
  layout: BarNumberLayout,
  atSystemHead: boolean,
  pxPerSpace: number,
): PlacedBarNumber {
  return atSystemHead
    ? { visible: layout.atSystemHead, width: layout.widthAtSystemHead * pxPerSpace }
    : { visible: layout.inSystem, width: layout.width * pxPerSpace };
}

/** Height of the band that bar numbers and repeat counts share; 0 when the bar shows neither. */
export function barNumberBandHeight(
  repeatCount: number,
  layout: BarNumberLayout,
  metrics: EngraveMetrics,
): number {
  if (repeatCount <= SHOWN_ABOVE_COUNT && !layout.atSystemHead) return 0;
  return GAP_BELOW + Math.max(metrics.repeatCountSize, metrics.barNumberSize);
}

/**
 * The numbers of the bars of a system, over its first staff. `hook` is the ink of the bracket there: without a clef, the
 * first number would stand in it.
 */
export function emitBarNumbers(
  bars: readonly PlacedBar[],
  staff: AlignedStaff,
  hook: Ink | undefined,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const size = metrics.barNumberSize * px;
  const y = bandY(staff, size, px);
  const leastX = hook && y + size / 2 > hook.top ? hook.right + HOOK_GAP * px : Number.NEGATIVE_INFINITY;
  return bars.flatMap(({ barIndex, contentX, origin }) => {
    const { visible, width } = origin.staffAt(0).barNumber;
    const x = Math.max(contentX - width, leastX);
    return visible ? text(String(barIndex + 1), x, y, size, undefined, "barNumber") : [];
  });
}

/** Between a bracket and the number beside it. Staff spaces. */
const HOOK_GAP = 0.3;

/** "x3" at the end of a passage that is played more than twice. */
export function emitRepeatCount(
  count: number,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  if (count <= SHOWN_ABOVE_COUNT) return [];
  const right = bar.x + bar.width - 0.6 * px;
  const size = metrics.repeatCountSize * px;
  return [text(`x${count}`, right, bandY(staff, size, px), size, "end")];
}

/** Passages played more often than this say so. */
const SHOWN_ABOVE_COUNT = 2;

/** The middle of a text that stands in the band. */
const bandY = (staff: AlignedStaff, size: number, px: number) =>
  staff.top - bandOffset(staff.bands, AboveBand.barNumber) - GAP_BELOW * px - size / 2;

/** Room under bar numbers and repeat counts. */
const GAP_BELOW = 0.5;
