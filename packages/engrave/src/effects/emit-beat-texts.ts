import type { Primitive } from "@quavrelle/paint";
import { text } from "../draw.ts";
import { bodyX } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { cellOnTimeX } from "../on-time.ts";
import type { AlignedStaff, StaffBarLayout } from "../types/aligned.ts";
import type { Placement } from "../types/effects.ts";
import { bandLine } from "./band-line.ts";
import { blockSize } from "./beat-texts.ts";
import { emitChordDiagram } from "./chord-diagram.ts";
import type { TextBlock } from "./text-blocks.ts";

/** Where a text would like to begin; undefined when its beat was not drawn. */
function wantedX(
  { voiceIndex, beatIndex, align, width }: Placement,
  { columns }: StaffBarLayout,
  staff: AlignedStaff,
  px: number,
): number | undefined {
  for (const placed of columns) {
    const cell = placed.column.cells.find(
      (candidate) =>
        !candidate.isGrace && candidate.voiceIndex === voiceIndex && candidate.beatIndex === beatIndex,
    );
    if (!cell) continue;
    // What is written over a whole bar's rest holds from the start of the bar.
    if (placed.restX !== undefined) return placed.x;
    return align === "left"
      ? bodyX(placed, px)
      : cellOnTimeX(cell, placed, staff.kind, px) - (width * px) / 2;
  }
  return undefined;
}

function emitPlacement(
  placement: Placement,
  x: number,
  y: number,
  height: number,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const { diagram, framePadding, lineGap } = placement;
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

/** The texts, chords, timers and lyrics of one staff bar. */
export const beatTextBlocks = (
  staffBar: StaffBarLayout,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly TextBlock[] =>
  staffBar.beatText.placements.flatMap((placement): TextBlock[] => {
    const x = wantedX(placement, staffBar, staff, px);
    if (x === undefined) return [];
    const height = blockSize(placement, metrics).height * px;
    const place = { side: "above", band: placement.band } as const;
    const bottom = bandLine(staff, place, metrics.effectBandPadding * px);
    const top = bottom - height;
    const draw = (left: number) => emitPlacement(placement, left, top, height, metrics, px);
    return [{ x, leastX: x, width: placement.width * px, top, bottom, draw }];
  });
