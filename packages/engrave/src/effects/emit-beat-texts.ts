import type { Primitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import { bodyX } from "../heads.ts";
import { cellOnTimeX } from "../on-time.ts";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { BeatTextLayout, Placement } from "../types/effects.ts";
import { bandLine } from "./band-line.ts";
import { blockSize } from "./beat-texts.ts";
import { emitChordDiagram } from "./chord-diagram.ts";

export interface BeatTextContext {
  readonly layout: BeatTextLayout;
  readonly staffBar: StaffBarLayout;
  readonly staff: AlignedStaff;
  /** Texts are kept between these. */
  readonly systemLeft: number;
  readonly systemRight: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** Where a block begins; undefined when its beat was not drawn. */
function blockX(placement: Placement, leastLeft: number, context: BeatTextContext): number | undefined {
  const { staffBar, staff, pxPerSpace: px } = context;
  const width = placement.width * px;
  for (const placed of staffBar.columns) {
    const cell = placed.column.cells.find(
      ({ isGrace, voiceIndex, beatIndex }) =>
        !isGrace && voiceIndex === placement.voiceIndex && beatIndex === placement.beatIndex,
    );
    if (!cell) continue;
    const x =
      placement.align === "center"
        ? cellOnTimeX(cell, placed, staff.kind, px) - width / 2
        : Math.max(bodyX(placed, px), leastLeft);
    return Math.max(Math.min(x, context.systemRight - width), context.systemLeft);
  }
  return undefined;
}

function emitBlock(placement: Placement, x: number, context: BeatTextContext): readonly Primitive[] {
  const { staff, metrics, pxPerSpace: px } = context;
  const { band, diagram, framePadding, lineGap } = placement;
  const height = blockSize(placement, metrics).height * px;
  const y = bandLine(staff, { side: "above", band }, metrics.effectBandPadding * px) - height;
  if (diagram) return emitChordDiagram({ chord: diagram, x, y, metrics, pxPerSpace: px });

  const inset = framePadding * px;
  const size = placement.size * px;
  const width = placement.width * px;
  // Fonts differ from the estimated width: what stands over its beat must be centred by the painter.
  const [textX, anchor] = placement.align === "center" ? ([x + width / 2, "middle"] as const) : [x + inset];
  const lines = placement.lines.flatMap((line, index) =>
    line ? [text(line, textX, y + inset + index * (size + lineGap * px) + size / 2, size, anchor)] : [],
  );
  if (inset <= 0) return lines;
  const thickness = metrics.timerFrameThickness * px;
  return [{ kind: "rect", role: "main", x, y, width, height, filled: false, thickness }, ...lines];
}

/** Left-aligned texts of one band keep clear of each other; centred ones stay over their beats. */
export function emitBeatText(context: BeatTextContext): readonly Primitive[] {
  const { layout, pxPerSpace: px } = context;
  const primitives: Primitive[] = [];
  const nextLeft = new Map<number, number>();
  for (const placement of layout.placements) {
    const { band, width, align } = placement;
    const x = blockX(placement, nextLeft.get(band) ?? Number.NEGATIVE_INFINITY, context);
    if (x === undefined) continue;
    primitives.push(...emitBlock(placement, x, context));
    if (align === "left") nextLeft.set(band, x + (width + 0.5) * px);
  }
  return primitives;
}
