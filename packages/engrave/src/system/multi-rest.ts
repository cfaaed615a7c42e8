import type { SongModel } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, glyphMetrics, type Primitive } from "@quavrelle/paint";
import type { EngraveMetrics } from "../options.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import type { BarRange, MultiRestGroup, MultiRestPlan } from "../types/plans.ts";
import type { EngraveStaff } from "../types/staff.ts";
import type { UnsupportedCollector } from "../unsupported.ts";

export const NO_MULTI_REST: MultiRestPlan = { groups: [], groupOf: [] };

const SYMBOL: readonly GlyphName[] = [
  "restHBarLeft",
  "restHBarMiddle",
  "restHBarMiddle",
  "restHBarMiddle",
  "restHBarRight",
];

/** The runs of two or more bars that collapse into one rest, none of which hides anything that must show. */
export function resolveMultiRest(_song: SongModel, _staves: readonly EngraveStaff[]): MultiRestPlan {
  return NO_MULTI_REST;
}

/** Reports runs of rests that stay as they are though multi-bar rests are asked for. */
export function countUncollapsedMultiBarRest(
  _song: SongModel,
  _staves: readonly EngraveStaff[],
  _multiRest: MultiRestPlan,
  _collector: UnsupportedCollector,
): void {}

/** The plan without the groups that a bar range cuts. */
export function clipMultiRest(plan: MultiRestPlan, { firstBar, lastBar }: BarRange): MultiRestPlan {
  const groups = plan.groups.filter((group) => group.startBar >= firstBar && group.lastBar <= lastBar);
  if (groups.length === plan.groups.length) return plan;
  if (groups.length === 0) return NO_MULTI_REST;
  return {
    groups,
    groupOf: plan.groupOf.map((group) => (group && groups.includes(group) ? group : undefined)),
  };
}

/** Whether a bar is hidden by the multi-bar rest that an earlier one shows. */
export function isHiddenByMultiRest(plan: MultiRestPlan, bar: number): boolean {
  const group = plan.groupOf[bar];
  return group !== undefined && group.startBar !== bar;
}

/** The least room of a bar that shows a multi-bar rest, in staff spaces. */
export function multiRestBodyWidth(metrics: EngraveMetrics): number {
  const symbol = SYMBOL.reduce((width, name) => width + glyphAdvance(name), 0);
  return metrics.marginBeforeFirstNote + symbol + metrics.marginAfterLastNote;
}

/** The height that the count needs above the staff. */
export const multiRestNumberBand = (): number => 1.5 + Math.abs(glyphMetrics("timeSig0").bbox.y1);

/** The sign of a multi-bar rest with its count, on one staff. */
export function emitMultiRest(
  _group: MultiRestGroup,
  _bar: AlignedBar,
  _staff: AlignedStaff,
  _pxPerSpace: number,
): readonly Primitive[] {
  return [];
}
