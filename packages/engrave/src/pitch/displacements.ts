import type { StemDirection } from "@quavrelle/model";
import { headWidthOf } from "../heads.ts";
import type { NoteHead, StaffBeat } from "../types/staff-beat.ts";

/** The heads, those a second or less from one on the stem's own side moved to the other side of the stem. */
function displaceHeads(heads: readonly NoteHead[], direction: StemDirection): readonly NoteHead[] {
  const sign = direction === "up" ? -1 : 1;
  const fromFoot = heads.toSorted((a, b) => sign * (a.steps - b.steps));
  const displaced = new Set<NoteHead>();
  let last: number | undefined;
  for (const head of fromFoot) {
    if (last !== undefined && Math.abs(head.steps - last) <= 1) displaced.add(head);
    else last = head.steps;
  }
  if (displaced.size === 0) return heads;
  return heads.map((head) => (displaced.has(head) ? { ...head, displaced: true } : head));
}

/** Gives every beat its stem direction, and moves heads a second apart to the other side of the stem. */
export function applyDisplacements(
  staffBeats: readonly StaffBeat[],
  directionOf: (staffBeat: StaffBeat) => StemDirection,
): readonly StaffBeat[] {
  return staffBeats.map((staffBeat) => {
    const direction = directionOf(staffBeat);
    const heads = staffBeat.heads.length < 2 ? staffBeat.heads : displaceHeads(staffBeat.heads, direction);
    if (heads !== staffBeat.heads) return { ...staffBeat, direction, heads, headWidth: headWidthOf(heads) };
    return direction === staffBeat.direction ? staffBeat : { ...staffBeat, direction };
  });
}
