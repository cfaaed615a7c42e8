import { staffHeight, staffLineGap } from "../staff-kinds.ts";
import type { AlignedStaff, LayoutInput } from "../types/aligned.ts";
import { scaleBands } from "./bands.ts";
import { hookReach } from "./brackets.ts";
import { inkDistance } from "./ink-distance.ts";
import { packStaves } from "./pack-staves.ts";

/**
 * Stacks the staves with the bands around them. `squeeze` takes them from their usual distances (0) to those that
 * their ink needs (1).
 */
export function alignStaves(
  input: LayoutInput,
  bars: readonly number[],
  squeeze = 0,
): { readonly staves: readonly AlignedStaff[]; readonly heightSp: number } {
  const { metrics, pxPerSpace } = input;
  const packed = packStaves(input, bars);
  const hooks = packed.map((_, index) => hookReach(input.brackets, index));

  /** The distance between the lines of a staff and those of the one above it; for the first, to the top. */
  const distanceAbove = (index: number): number => {
    const staff = packed[index]!;
    const previous = packed[index - 1];
    const hook = hooks[index]!.above;
    if (!previous) return Math.max(staff.above.total, hook, staff.signatures.above);
    const usual = previous.below.total + metrics.staffGap + staff.above.total;
    const spare = squeeze > 0 ? Math.max(0, usual - inkDistance(previous, staff)) : 0;
    return Math.max(
      usual - squeeze * spare,
      hooks[index - 1]!.below + metrics.bracketGap + hook,
      squeeze > 0 ? previous.signatures.below + staff.signatures.above : 0,
    );
  };

  let bottom = 0;
  const staves = packed.map(({ trackIndex, above, below }, index): AlignedStaff => {
    const kind = input.staffKinds[index]!;
    const lineCount = input.lineCounts[index]!;
    const lineGap = staffLineGap(kind, metrics);
    const top = bottom + distanceAbove(index);
    bottom = top + staffHeight(lineCount, lineGap);
    return {
      trackIndex,
      kind,
      top: top * pxPerSpace,
      lineGap: lineGap * pxPerSpace,
      lineCount,
      bands: scaleBands(above, pxPerSpace),
      bandsBelow: scaleBands(below, pxPerSpace),
    };
  });
  const last = packed.at(-1);
  if (!last) return { staves, heightSp: 0 };
  // A system holds all that is drawn in it.
  return {
    staves,
    heightSp: bottom + Math.max(last.below.total, hooks.at(-1)!.below, last.signatures.below),
  };
}
