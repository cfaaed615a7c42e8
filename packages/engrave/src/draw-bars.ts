import type { Primitive } from "@quavrelle/paint";
import { type BarLineSpan, emitLeftBarLine, emitRightBarLine } from "./bar/emit-bar-lines.ts";
import { drawingHash } from "./drawing-hash.ts";
import { emitStaffBar, type StaffBarScene } from "./emit-staff-bar.ts";
import type { Hash } from "./hash.ts";
import { emitStaffLines } from "./staff-lines.ts";
import type { AlignedBar, AlignedStaff, StaffBarLayout } from "./types/aligned.ts";

/** What all bars of one staff of a system are drawn with. The staff stands at 0, wherever its system has it. */
export interface StaffFrame extends Omit<StaffBarScene, "bar" | "staffBar"> {
  readonly staffIndex: number;
  /** Where its bar lines end: at its own bottom line or at the next staff. */
  readonly barLineEnd: number;
}

const isSameNumbers = (a: readonly number[], b: readonly number[]): boolean =>
  a === b || (a.length === b.length && a.every((value, index) => value === b[index]));

const isSameStaff = (a: AlignedStaff, b: AlignedStaff): boolean =>
  a === b ||
  (a.kind === b.kind &&
    a.lineGap === b.lineGap &&
    a.lineCount === b.lineCount &&
    isSameNumbers(a.bands.offsets, b.bands.offsets) &&
    isSameNumbers(a.bandsBelow.offsets, b.bandsBelow.offsets));

const isSameFrame = (a: StaffFrame, b: StaffFrame): boolean =>
  a === b ||
  (a.isFirstStaff === b.isFirstStaff &&
    a.barLineEnd === b.barLineEnd &&
    a.metrics === b.metrics &&
    a.pxPerSpace === b.pxPerSpace &&
    isSameStaff(a.staff, b.staff));

/** What follows a bar in its system: nothing, or a bar that may begin with a thick line. */
type Following = "nothing" | "bar" | "thickLine";

export function followingOf(next: AlignedBar | undefined): Following {
  if (!next) return "nothing";
  return next.ornaments.left?.parts[0]?.kind === "thick" ? "thickLine" : "bar";
}

/** Lines reach this far under those of the next bar, so that no seam shows between them. Staff spaces. */
const OVERLAP = 0.1;

/** One bar of one staff, drawn at 0. */
interface DrawnStaffBar {
  readonly primitives: readonly Primitive[];
  readonly hash: Hash;
}

interface KnownDrawing {
  readonly frame: StaffFrame;
  readonly following: Following;
  readonly drawn: DrawnStaffBar;
}

const knownDrawings = new WeakMap<StaffBarLayout, KnownDrawing>();

function emit(bar: AlignedBar, frame: StaffFrame, following: Following): readonly Primitive[] {
  const { staff, staffIndex, barLineEnd, metrics, pxPerSpace } = frame;
  const notes: Primitive[] = [];
  const gaps = emitStaffBar({ ...frame, bar, staffBar: bar.staves[staffIndex]! }, (drawn) => {
    for (const primitive of drawn) notes.push(primitive);
  });
  const span: BarLineSpan = { top: 0, bottom: barLineEnd, staff };
  const right = bar.width + (following === "nothing" ? 0 : OVERLAP * pxPerSpace);
  return [
    ...emitStaffLines(staff, right, gaps, metrics, pxPerSpace),
    ...emitLeftBarLine(bar, span, metrics, pxPerSpace),
    ...emitRightBarLine(bar, following === "thickLine", span, metrics, pxPerSpace),
    ...notes,
  ];
}

/**
 * Draws one bar of one staff with its lines, both standing at 0. A bar that stays as it is keeps its drawing, however
 * the rest of its system changes.
 */
export function drawStaffBar(bar: AlignedBar, frame: StaffFrame, following: Following): DrawnStaffBar {
  const staffBar = bar.staves[frame.staffIndex]!;
  const known = knownDrawings.get(staffBar);
  if (known?.following === following && isSameFrame(known.frame, frame)) return known.drawn;
  const primitives = emit(bar, frame, following);
  const drawn = { primitives, hash: drawingHash(primitives) };
  knownDrawings.set(staffBar, { frame, following, drawn });
  return drawn;
}
