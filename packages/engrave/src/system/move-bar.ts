import type { AlignedBar } from "../types/aligned.ts";

const movedBars = new WeakMap<AlignedBar, AlignedBar>();

/**
 * A bar that was laid out at 0, moved to its place in the endless system. There a bar that grows pushes all later
 * ones: they are moved, not laid out and drawn anew. Gives the same record as last time for the same place.
 */
export function moveBar(origin: AlignedBar, x: number): AlignedBar {
  const known = movedBars.get(origin);
  if (known?.x === x) return known;
  const bar: AlignedBar = {
    ...origin,
    x,
    contentX: origin.contentX + x,
    staves: origin.staves.map((staff) => ({
      ...staff,
      columns: staff.columns.map((placed) => ({
        x: placed.x + x,
        width: placed.width,
        column: placed.column,
      })),
    })),
    origin,
  };
  movedBars.set(origin, bar);
  return bar;
}
