import type { LinePrimitive } from "@quavrelle/paint";
import { line } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { stepsY } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";

/** A head, full-sized or small, with its ends in pixels. */
interface PlacedHead {
  readonly steps: number;
  readonly left: number;
  readonly right: number;
}

const bottomSteps = (lineCount: number) => 2 * Math.max(0, lineCount - 1);

/** Whether a head is so far above or below the staff that lines must lead to it. */
export const needsLedgerLines = (steps: number, lineCount: number): boolean =>
  steps <= -2 || steps >= bottomSteps(lineCount) + 2;

/** The lines that lead from the staff to some heads. Each is as long as the heads that stand on it or beyond it. */
export function emitLedgerLines(
  heads: readonly PlacedHead[],
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  scale: number,
): readonly LinePrimitive[] {
  const bottom = bottomSteps(staff.lineCount);
  const extension = metrics.legerLineExtension * scale;
  const lines: LinePrimitive[] = [];
  const addUntil = (first: number, outwards: -2 | 2) => {
    for (let steps = first; ; steps += outwards) {
      const served = heads.filter((head) => (head.steps - steps) * outwards >= 0);
      if (served.length === 0) return;
      const left = Math.min(...served.map((head) => head.left)) - extension;
      const right = Math.max(...served.map((head) => head.right)) + extension;
      const y = stepsY(staff, steps);
      lines.push(line(left, y, right, y, metrics.legerLineThickness * scale, "staffLine"));
    }
  };
  addUntil(-2, -2);
  addUntil(bottom + 2, 2);
  return lines;
}
