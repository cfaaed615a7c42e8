/*
 * Checks the numbers by which a song or a track breaks its bars into systems, and adds at most one
 * issue for each field, however many entries are bad.
 */
import type { IssueLocation } from "../issue.ts";
import { isIntegerInRange } from "../plain-values.ts";
import type { SongModel } from "../records/song.ts";
import { type IssueList, shown } from "./issue-list.ts";

/** The fields by which the song and each track break their bars into systems. */
type Layout = Pick<SongModel, "defaultSystemsLayout" | "systemsLayout" | "systemBreaks">;

export function validateSystemsLayout(layout: Layout, location: IssueLocation, issues: IssueList): void {
  const { defaultSystemsLayout: bars, systemsLayout } = layout;
  // A missing default is fine; a null is not, and is shown as text.
  if (bars !== undefined && !isIntegerInRange(bars, 1)) {
    issues.error("invalid-default-systems-layout", { bars: shown(bars) }, location);
  }
  if (systemsLayout && !systemsLayout.every((count) => isIntegerInRange(count, 1))) {
    issues.error("invalid-systems-layout", undefined, location);
  }
}

export function validateSystemBreaks(
  { systemBreaks }: Layout,
  barCount: number,
  location: IssueLocation,
  issues: IssueList,
): void {
  // Each break must lie above the one before and below `barCount`: with 8 bars [2, 5] passes,
  // while [0], [5, 5] and [8] fail.
  let previous = 0;
  const isSound = systemBreaks?.every((bar) => {
    const isNext = isIntegerInRange(bar, previous + 1, barCount - 1);
    previous = bar;
    return isNext;
  });
  if (isSound === false) issues.error("invalid-system-breaks", undefined, location);
}
