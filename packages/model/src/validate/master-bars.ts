/*
 * Goes through the master bars in order and reports what is wrong in each, with the bar's index as
 * the place. Repeat counts are gathered for all bars beforehand, since the endings of a bar depend
 * on a repeat end that may come later. Mismatched endings are a warning; the other findings are
 * errors.
 */
import { isNumberInRange } from "../plain-values.ts";
import type { MasterBarModel } from "../records/master-bar.ts";
import { type IssueList, shown } from "./issue-list.ts";

export function validateMasterBars(masterBars: readonly MasterBarModel[], issues: IssueList): void {
  const passCounts = nextRepeatCounts(masterBars);
  masterBars.forEach((masterBar, barIndex) => {
    validateTempoChanges(masterBar, barIndex, issues);
    if (masterBar.alternateEndings?.length) {
      const last = masterBar.alternateEndings.reduce((largest, ending) => Math.max(largest, ending));
      // With a repeat count of 2, endings up to 3 pass and 4 is a mismatch. Without a repeat end
      // from this bar on, whatever endings it has are one.
      const passes = passCounts[barIndex];
      // The last ending follows the last repeat, so it may be one more than the repeat counts.
      if (passes === undefined || last > passes + 1) {
        issues.warning("alternate-endings-mismatch", undefined, { barIndex });
      }
    }
    validateFermatas(masterBar, barIndex, issues);
    validateBarLines(masterBar, barIndex, issues);
    const { directions } = masterBar;
    if (directions && new Set(directions).size < directions.length) {
      issues.error("duplicate-directions", undefined, { barIndex });
    }
  });
}

/** For each bar the count of the first repeat end from it on. */
function nextRepeatCounts(masterBars: readonly MasterBarModel[]): readonly (number | undefined)[] {
  // Carries the nearest count while walking back from the last bar: none, 2, none, 3, none gives
  // 2, 2, 3, 3, undefined.
  let next: number | undefined;
  return masterBars
    .toReversed()
    .map((masterBar) => {
      next = masterBar.repeatEnd?.count ?? next;
      return next;
    })
    .reverse();
}

function validateTempoChanges({ tempoChanges }: MasterBarModel, barIndex: number, issues: IssueList): void {
  for (const { bpm, position } of tempoChanges ?? []) {
    // `Number.MIN_VALUE` is the smallest number above zero, so a bpm of 0 fails.
    if (isNumberInRange(bpm, Number.MIN_VALUE) && isNumberInRange(position, 0, 1)) continue;
    issues.error("invalid-tempo-change", { bpm: shown(bpm), position: shown(position) }, { barIndex });
  }
}

function validateFermatas({ fermata }: MasterBarModel, barIndex: number, issues: IssueList): void {
  const seen = new Set<number>();
  // Only a missing length counts as 0; a null is reported.
  for (const { offset, length = 0 } of fermata ?? []) {
    if (!isNumberInRange(offset, 0) || !isNumberInRange(length, 0)) {
      issues.error("invalid-fermata", { offset: shown(offset), length: shown(length) }, { barIndex });
    }
    if (seen.has(offset)) issues.error("duplicate-fermata", { offset: shown(offset) }, { barIndex });
    seen.add(offset);
  }
}

function validateBarLines(masterBar: MasterBarModel, barIndex: number, issues: IssueList): void {
  const { isDoubleBar, barLineRight } = masterBar;
  if (isDoubleBar && barLineRight) issues.error("barline-conflict", undefined, { barIndex });
  if (barLineRight === "lightLight") issues.error("barline-lightlight-right", undefined, { barIndex });
}
