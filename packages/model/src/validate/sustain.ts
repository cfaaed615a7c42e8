import { isNumberInRange } from "../plain-values.ts";
import type { BarModel } from "../records/bar.ts";
import type { TrackModel } from "../records/track.ts";
import type { IssueList } from "./issue-list.ts";

/** The marks of one bar: each is a mark, and none stands before the one it follows. */
export function validateSustainMarks(
  { sustainPedals }: BarModel,
  location: { trackIndex: number; barIndex: number },
  issues: IssueList,
): void {
  let previous = 0;
  const isSound = sustainPedals?.every(({ position, type }) => {
    const isNext = (type === "down" || type === "up") && isNumberInRange(position, previous, 1);
    previous = position;
    return isNext;
  });
  if (isSound === false) issues.error("invalid-sustain-pedal", undefined, location);
}

/** The marks of the whole track go down, up, down, up. */
export function validateSustainSequence(track: TrackModel, trackIndex: number, issues: IssueList): void {
  let isDown = false;
  const barIndex = track.bars.findIndex((bar) =>
    bar.sustainPedals?.some(({ type }) => {
      if ((type === "down") === isDown) return true;
      isDown = !isDown;
      return false;
    }),
  );
  if (barIndex >= 0) issues.error("sustain-pedal-sequence", undefined, { trackIndex, barIndex });
}
