import { clamp } from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import type { LineGap } from "./bar/emit-frets.ts";
import { line } from "./draw.ts";
import type { SystemFrame } from "./draw-bars.ts";
import { drawnStaffLines } from "./staff-kinds.ts";
import type { AlignedStaff } from "./types/aligned.ts";

/** The pieces of a line that its gaps leave, as pairs of left and right end. */
function splitLine(left: number, right: number, gaps: readonly LineGap[]): [number, number][] {
  const pieces: [number, number][] = [];
  let position = left;
  for (const gap of [...gaps].sort((a, b) => a.left - b.left)) {
    const start = clamp(gap.left, left, right);
    const end = clamp(gap.right, left, right);
    if (end <= start) continue;
    if (start > position) pieces.push([position, start]);
    position = Math.max(position, end);
  }
  if (right > position) pieces.push([position, right]);
  return pieces;
}

/** The lines of a staff, with the holes that a tablature has behind its frets. */
export function emitStaffLines(
  staff: AlignedStaff,
  { systemLeft: left, systemRight: right, metrics, pxPerSpace }: SystemFrame,
  gaps: readonly LineGap[],
): readonly Primitive[] {
  const thickness = metrics.staffLineThickness * pxPerSpace;
  const holes: LineGap[][] = Array.from({ length: staff.lineCount }, () => []);
  for (const gap of gaps) holes[gap.line]?.push(gap);
  return drawnStaffLines(staff.kind, staff.lineCount).flatMap((index) => {
    const y = staff.top + index * staff.lineGap;
    return splitLine(left, right, holes[index] ?? []).map(([x, x2]) =>
      line(x, y, x2, y, thickness, "staffLine"),
    );
  });
}
