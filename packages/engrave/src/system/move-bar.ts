import type { AlignedBar, PlacedBar, PlacedColumn, StaffBarLayout } from "../types/aligned.ts";

const moveColumns = (columns: readonly PlacedColumn[], distance: number): readonly PlacedColumn[] =>
  columns.map(({ x, width, column, restX }) =>
    restX === undefined
      ? { x: x + distance, width, column }
      : { x: x + distance, width, column, restX: restX + distance },
  );

/** Moves its staves when someone asks for them: a bar that grows pushes all later ones of its system. */
class MovedBar implements PlacedBar {
  readonly origin: AlignedBar;
  readonly barIndex: number;
  readonly x: number;
  #staves: readonly StaffBarLayout[] | undefined;

  constructor(origin: AlignedBar, barIndex: number, x: number) {
    this.origin = origin;
    this.barIndex = barIndex;
    this.x = x;
  }

  get width() {
    return this.origin.width;
  }

  get contentX() {
    return this.origin.contentX + this.x;
  }

  get contentWidth() {
    return this.origin.contentWidth;
  }

  get middleX() {
    return this.origin.middleX + this.x;
  }

  get ornaments() {
    return this.origin.ornaments;
  }

  get repeatWidth() {
    return this.origin.repeatWidth;
  }

  get restBars() {
    return this.origin.restBars;
  }

  get staves() {
    this.#staves ??= this.origin.staves.map((staff) => ({
      ...staff,
      columns: moveColumns(staff.columns, this.x),
      hiddenBars: staff.hiddenBars.map((columns) => moveColumns(columns, this.x)),
    }));
    return this.#staves;
  }
}

const movedBars = new WeakMap<AlignedBar, PlacedBar>();

/** A bar that was laid out at 0, in its place. Gives the same record as last time for the same place. */
export function moveBar(origin: AlignedBar, barIndex: number, x: number): PlacedBar {
  const known = movedBars.get(origin);
  if (known?.x === x && known.barIndex === barIndex) return known;
  const bar = new MovedBar(origin, barIndex, x);
  movedBars.set(origin, bar);
  return bar;
}
