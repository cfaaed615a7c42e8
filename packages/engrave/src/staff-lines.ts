import { clamp } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { LineGap } from "./bar/emit-frets.ts";
import { line } from "./draw.ts";
import type { EngraveMetrics } from "./metrics.ts";
import { drawnStaffLines } from "./staff-kinds.ts";
import type { AlignedStaff } from "./types/aligned.ts";

/** The pieces of a line of that length that its gaps leave, as pairs of left and right end. */
function splitLine(length: number, gaps: readonly LineGap[]): readonly (readonly [number, number])[] {
  const pieces: [number, number][] = [];
  let position = 0;
  for (const gap of [...gaps].sort((a, b) => a.left - b.left)) {
    const start = clamp(gap.left, 0, length);
    const end = clamp(gap.right, 0, length);
    if (end <= start) continue;
    if (start > position) pieces.push([position, start]);
    position = Math.max(position, end);
  }
  if (length > position) pieces.push([position, length]);
  return pieces;
}

/** The lines of a staff through one bar, with the holes that a tablature has behind its frets. */
export function emitStaffLines(
  staff: AlignedStaff,
  length: number,
  gaps: readonly LineGap[],
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const thickness = metrics.staffLineThickness * pxPerSpace;
  return drawnStaffLines(staff.kind, staff.lineCount).flatMap((index) => {
    const y = staff.top + index * staff.lineGap;
    const holes = gaps.filter((gap) => gap.line === index);
    return splitLine(length, holes).map(([x, x2]) => line(x, y, x2, y, thickness, "staffLine"));
  });
}
