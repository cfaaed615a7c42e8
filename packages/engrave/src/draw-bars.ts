import type { Primitive } from "@quavrelle/paint";
import { type BarLineSpan, emitLeftBarLine, emitRightBarLine } from "./bar/emit-bar-lines.ts";
import { drawingHash } from "./drawing-hash.ts";
import { emitStaffBar, type StaffBarScene } from "./emit-staff-bar.ts";
import type { Hash } from "./hash.ts";
import { barLineReach } from "./staff-kinds.ts";
import { emitStaffLines } from "./staff-lines.ts";
import { bandOffset } from "./system/bands.ts";
import type { AlignedBar, AlignedStaff } from "./types/aligned.ts";
import {
  ABOVE_BANDS,
  type BandHeights,
  BELOW_BANDS,
  type PackedBands,
  type VerticalExtent,
} from "./types/bands.ts";

/** What all bars of one staff of a system are drawn with. The staff stands at 0, wherever its system has it. */
export interface StaffFrame extends Omit<StaffBarScene, "bar" | "staffBar"> {
  readonly staffIndex: number;
  /** Where its bar lines end: at its own bottom line or at the next staff. */
  readonly barLineEnd: number;
}

const ALL_BANDS: VerticalExtent = { above: ABOVE_BANDS.map(() => 1), below: BELOW_BANDS.map(() => 1) };

const isSamePacking = (a: PackedBands, b: PackedBands, used: BandHeights): boolean =>
  a === b || used.every((height, band) => height === 0 || bandOffset(a, band) === bandOffset(b, band));

const isSameStaff = (a: AlignedStaff, b: AlignedStaff, used: VerticalExtent): boolean =>
  a === b ||
  (a.kind === b.kind &&
    a.lineGap === b.lineGap &&
    a.lineCount === b.lineCount &&
    isSamePacking(a.bands, b.bands, used.above) &&
    isSamePacking(a.bandsBelow, b.bandsBelow, used.below));

/** Whether a bar that uses these bands looks the same with both; without them, whether every bar does. */
export const isSameFrame = (a: StaffFrame, b: StaffFrame, used = ALL_BANDS): boolean =>
  a === b ||
  (a.isFirstStaff === b.isFirstStaff &&
    a.barLineEnd === b.barLineEnd &&
    a.metrics === b.metrics &&
    a.pxPerSpace === b.pxPerSpace &&
    isSameStaff(a.staff, b.staff, used));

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
  readonly frame: StaffFrame;
  readonly primitives: readonly Primitive[];
  readonly hash: Hash;
}

function emit(bar: AlignedBar, frame: StaffFrame, following: Following): readonly Primitive[] {
  const { staff, staffIndex, barLineEnd, metrics, pxPerSpace } = frame;
  const notes: Primitive[] = [];
  const gaps = emitStaffBar({ ...frame, bar, staffBar: bar.staves[staffIndex]! }, (drawn) => {
    for (const primitive of drawn) notes.push(primitive);
  });
  const reach = barLineReach(staff.lineCount) * pxPerSpace;
  const span: BarLineSpan = { top: -reach, bottom: Math.max(barLineEnd, reach), staff };
  const right = bar.width + (following === "nothing" ? 0 : OVERLAP * pxPerSpace);
  return [
    ...emitStaffLines(staff, right, gaps, metrics, pxPerSpace),
    ...emitLeftBarLine(bar, span, metrics, pxPerSpace),
    ...emitRightBarLine(bar, following === "thickLine", span, metrics, pxPerSpace),
    ...notes,
  ];
}

interface DrawnBar {
  readonly following: Following;
  readonly staves: readonly DrawnStaffBar[];
}

const knownDrawings = new WeakMap<AlignedBar, DrawnBar>();

/**
 * Draws one bar of all staves with its lines, each standing at 0. A staff on which the bar stays as it is keeps its
 * drawing, however the rest of its system changes.
 */
export function drawBar(
  bar: AlignedBar,
  frames: readonly StaffFrame[],
  following: Following,
): readonly DrawnStaffBar[] {
  const known = knownDrawings.get(bar);
  const before = known?.following === following ? known.staves : [];
  if (before.length > 0 && frames.every((frame, index) => frame === before[index]!.frame)) return before;
  const staves = frames.map((frame, index): DrawnStaffBar => {
    const drawn = before[index];
    // A multi-bar rest also shows the end of its last bar.
    const used = bar.restBars > 0 ? undefined : bar.staves[index]!.verticalExtent;
    if (drawn && isSameFrame(drawn.frame, frame, used)) return { ...drawn, frame };
    const primitives = emit(bar, frame, following);
    return { frame, primitives, hash: drawingHash(primitives) };
  });
  knownDrawings.set(bar, { following, staves });
  return staves;
}
