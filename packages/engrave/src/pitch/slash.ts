import type { BarModel } from "@quavrelle/model";
import type { StaffBeat } from "../types/staff-beat.ts";

/** The step of the middle line, where rhythm slashes stand. */
export const slashNoteSteps = (lineCount: number): number => Math.max(0, lineCount - 1);

/** The rhythm slashes of a bar's first voice. */
export function buildSlashBeats(_bar: BarModel, _steps: number): readonly StaffBeat[] {
  return [];
}
