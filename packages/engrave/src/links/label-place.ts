import type { AlignedStaff } from "../types/aligned.ts";

/** Staff spaces between a label and a bar line. */
const BAR_LINE_GAP = 0.4;

/** The part of a line gap by which a label may come nearer to its arc: small letters don't fill their height. */
const SLACK = 0.25;

/** The nearest place off the staff's lines, outwards from the arc: on a line a letter is hard to read. */
export function besideLines(
  y: number,
  isDown: boolean,
  { top, lineGap, lineCount }: Pick<AlignedStaff, "top" | "lineGap" | "lineCount">,
): number {
  const gap = (y - top) / lineGap - 0.5;
  const nearest = isDown ? Math.ceil(gap - SLACK) : Math.floor(gap + SLACK);
  return nearest >= -1 && nearest < lineCount ? top + (nearest + 0.5) * lineGap : y;
}

/** The nearest x at which a text of that width stands clear of the bar lines. */
export function besideBarLines(x: number, width: number, barLines: readonly number[], px: number): number {
  const distance = width / 2 + BAR_LINE_GAP * px;
  const crossed = barLines.find((barLine) => Math.abs(barLine - x) < distance);
  if (crossed === undefined) return x;
  return x < crossed ? crossed - distance : crossed + distance;
}
