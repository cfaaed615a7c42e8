import type { AlignedBar, PlacedColumn } from "../types/aligned.ts";

const movedBars = new WeakMap<AlignedBar, AlignedBar>();

const moveColumns = (columns: readonly PlacedColumn[], distance: number): readonly PlacedColumn[] =>
  columns.map(({ x, width, column, restX }) =>
    restX === undefined
      ? { x: x + distance, width, column }
      : { x: x + distance, width, column, restX: restX + distance },
  );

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
    middleX: origin.middleX + x,
    staves: origin.staves.map((staff) => ({
      ...staff,
      columns: moveColumns(staff.columns, x),
      hiddenBars: staff.hiddenBars.map((columns) => moveColumns(columns, x)),
    })),
    origin,
  };
  movedBars.set(origin, bar);
  return bar;
}
