import type { BracketExtendMode } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyphHeight } from "../draw.ts";
import type { EngraveMetrics } from "../options.ts";
import type { PlacedBracket } from "../types/aligned.ts";
import type { BracketSpec, StaffGroup, StaffSpan } from "../types/plans.ts";
import type { EngraveStaff } from "../types/staff.ts";

/** Staves that belong to one instrument: those of one track, and of tracks that go on with the one above. */
export function resolveStaffGroups(staves: readonly EngraveStaff[]): readonly StaffGroup[] {
  const groups: StaffGroup[] = [];
  staves.forEach(({ track, trackIndex, kind }, index) => {
    const last = groups.at(-1);
    const standard = kind === "standard" ? 1 : 0;
    if (last && (last.trackIndexes.includes(trackIndex) || track.staffOfPrevious)) {
      groups[groups.length - 1] = {
        ...last,
        trackIndexes: last.trackIndexes.includes(trackIndex)
          ? last.trackIndexes
          : [...last.trackIndexes, trackIndex],
        lastStaff: index,
        standardStaffCount: last.standardStaffCount + standard,
      };
      return;
    }
    groups.push({
      trackIndexes: [trackIndex],
      firstStaff: index,
      lastStaff: index,
      standardStaffCount: standard,
      midiProgram: track.midiProgram,
    });
  });
  return groups;
}

/** Where brackets and braces stand. */
export function resolveBrackets(
  _groups: readonly StaffGroup[],
  _mode: BracketExtendMode,
): readonly BracketSpec[] {
  return [];
}

/** Width of a bracket over a height, in staff spaces: a brace grows with it. */
export function bracketWidth(isBrace: boolean, height: number, metrics: EngraveMetrics): number {
  if (!isBrace) return metrics.bracketThickness;
  const inkHeight = glyphHeight("brace");
  return inkHeight > 0 ? (glyphAdvance("brace") * height) / inkHeight : 0;
}

/** The room left of the staves that the widest bracket needs; 0 without brackets. */
export function accoladeWidth(
  brackets: readonly BracketSpec[],
  spans: readonly StaffSpan[],
  metrics: EngraveMetrics,
): number {
  if (brackets.length === 0) return 0;
  const widths = brackets.map(({ firstStaff, lastStaff, isBrace }) => {
    let height = 0;
    for (let staff = firstStaff; staff <= lastStaff; staff += 1) {
      height += spans[staff]?.height ?? 0;
      if (staff > firstStaff) {
        height += (spans[staff - 1]?.below ?? 0) + metrics.staffGap + (spans[staff]?.above ?? 0);
      }
    }
    return bracketWidth(isBrace, height, metrics);
  });
  return Math.max(...widths) + metrics.bracketGap;
}

export function emitBrackets(
  _brackets: readonly PlacedBracket[],
  _metrics: EngraveMetrics,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
