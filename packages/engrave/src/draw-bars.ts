import type { Primitive } from "@quavrelle/paint";
import type { LineGap } from "./bar/emit-frets.ts";
import { contentKeyOf } from "./content-key.ts";
import { emitStaffBar, type StaffBarScene } from "./emit-staff-bar.ts";
import { movePrimitives } from "./move-primitives.ts";
import type { AlignedBar, AlignedStaff, StaffBarLayout } from "./types/aligned.ts";

/** What everything of a system is drawn with. Pixels. */
export interface SystemFrame extends Pick<StaffBarScene, "metrics" | "pxPerSpace"> {
  /** Where its bars begin and end. */
  readonly systemLeft: number;
  readonly systemRight: number;
}

/** What all bars of one staff of a system are drawn with. */
interface StaffFrame extends Omit<StaffBarScene, "bar" | "staffBar"> {
  readonly staffIndex: number;
  /** Tells staves apart that look different. */
  readonly staffKey: string;
}

export const staffFrame = (
  staff: AlignedStaff,
  staffIndex: number,
  { metrics, pxPerSpace }: Pick<SystemFrame, "metrics" | "pxPerSpace">,
): StaffFrame => ({
  metrics,
  pxPerSpace,
  staff,
  staffIndex,
  isFirstStaff: staffIndex === 0,
  staffKey: JSON.stringify(staff),
});

/** One bar of one staff as it was drawn. */
interface DrawnStaffBar {
  readonly primitives: readonly Primitive[];
  readonly contentKey: string;
  /** Holes in the lines of a tablature. */
  readonly gaps: readonly LineGap[];
}

function emitInPlace(bar: AlignedBar, frame: StaffFrame): DrawnStaffBar {
  const primitives: Primitive[] = [];
  const gaps = emitStaffBar({ ...frame, bar, staffBar: bar.staves[frame.staffIndex]! }, (drawn) => {
    for (const primitive of drawn) primitives.push(primitive);
  });
  return { primitives, contentKey: contentKeyOf(primitives), gaps };
}

/** Draws a bar of the endless system at 0 and moves it to its place. */
function emitMoved(origin: AlignedBar, x: number, frame: StaffFrame): DrawnStaffBar {
  const { staff, staffIndex } = frame;
  const drawn = drawStaffBar(origin, staffFrame({ ...staff, top: 0 }, staffIndex, frame));
  return {
    primitives: movePrimitives(drawn.primitives, x, staff.top),
    contentKey: `${drawn.contentKey}>${x},${staff.top}`,
    gaps: drawn.gaps.map(({ line, left, right }) => ({ line, left: left + x, right: right + x })),
  };
}

const drawnBars = new WeakMap<StaffBarLayout, { readonly staffKey: string; readonly drawn: DrawnStaffBar }>();

/** A bar that stays as it is keeps its drawing, however the rest of its system changes. */
export function drawStaffBar(bar: AlignedBar, frame: StaffFrame): DrawnStaffBar {
  const staffBar = bar.staves[frame.staffIndex]!;
  const known = drawnBars.get(staffBar);
  if (known?.staffKey === frame.staffKey) return known.drawn;
  const drawn = bar.origin ? emitMoved(bar.origin, bar.x, frame) : emitInPlace(bar, frame);
  drawnBars.set(staffBar, { staffKey: frame.staffKey, drawn });
  return drawn;
}
