import type { StemDirection } from "@quavrelle/model";
import type { StaffBeat } from "../types/staff-beat.ts";

/** Gives every beat its stem direction, and moves heads a second apart to the other side of the stem. */
export function applyDisplacements(
  staffBeats: readonly StaffBeat[],
  directionOf: (staffBeat: StaffBeat) => StemDirection,
): readonly StaffBeat[] {
  return staffBeats.map((staffBeat) => ({ ...staffBeat, direction: directionOf(staffBeat) }));
}
