import { clampIndex } from "@quavrelle/model";
import type { AlignedStaff } from "./types/aligned.ts";

type Lines = Pick<AlignedStaff, "top" | "lineGap" | "lineCount">;

/** Y of a step, which is half a line gap. */
export function stepsY(staff: Pick<AlignedStaff, "top" | "lineGap">, steps: number): number {
  return staff.top + (steps / 2) * staff.lineGap;
}

/** Index of a string's line, kept on the staff. */
export function stringLine(string: number, lineCount: number): number {
  return clampIndex(string - 1, lineCount);
}

/** Y of a string's line. */
export function stringY(staff: Lines, string: number): number {
  return staff.top + stringLine(string, staff.lineCount) * staff.lineGap;
}

/** The middle between the top and bottom line. */
export function staffCenter(staff: Lines): number {
  return staff.top + (Math.max(0, staff.lineCount - 1) / 2) * staff.lineGap;
}

/** Y of the bottom line. */
export function staffBottomOf(staff: Lines): number {
  return staff.top + Math.max(0, staff.lineCount - 1) * staff.lineGap;
}
