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

/** Where a block would like to begin; undefined when its beat was not drawn. */
function blockX(placement: Placement, { staffBar, staff, pxPerSpace: px }: BeatTextContext) {
  for (const placed of staffBar.columns) {
    const cell = placed.column.cells.find(
      ({ isGrace, voiceIndex, beatIndex }) =>
        !isGrace && voiceIndex === placement.voiceIndex && beatIndex === placement.beatIndex,
    );
    if (!cell) continue;
    if (placement.align === "left") return bodyX(placed, px);
    return cellOnTimeX(cell, placed, staff.kind, px) - (placement.width * px) / 2;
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

/** Each block stands at its beat, or as near to it as the system's edges and the blocks before it allow. */
export function emitBeatText(context: BeatTextContext): readonly Primitive[] {
  const { layout, systemLeft, systemRight, pxPerSpace: px } = context;
  if (layout.placements.length === 0) return [];
  const blocks = layout.placements.flatMap((placement) => {
    const x = blockX(placement, context);
    return x === undefined ? [] : [{ placement, x }];
  });
  const freeFrom = new Map<number, number>();
  return blocks
    .sort((a, b) => a.x - b.x)
    .flatMap(({ placement, x }) => {
      const { band, align } = placement;
      const width = placement.width * px;
      const free = freeFrom.get(band) ?? systemLeft;
      const left = Math.max(Math.min(Math.max(x, free), systemRight - width), systemLeft);
      freeFrom.set(band, left + width + (align === "left" ? 0.5 * px : 0));
      return emitBlock(placement, left, context);
    });
}
