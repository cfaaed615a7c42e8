import type { StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import { type TechniqueStack, techniqueStack } from "../pitch/percussion.ts";
import type { ArticulationName, StaffBeat } from "../types/staff-beat.ts";

const ARTICULATIONS: Readonly<
  Record<ArticulationName, { readonly above: GlyphName; readonly below: GlyphName }>
> = {
  staccato: { above: "articStaccatoAbove", below: "articStaccatoBelow" },
  accent: { above: "articAccentAbove", below: "articAccentBelow" },
  marcato: { above: "articMarcatoAbove", below: "articMarcatoBelow" },
  tenuto: { above: "articTenutoAbove", below: "articTenutoBelow" },
};

/**
 * The articulations and techniques that stand above, below and on a beat's heads, nearest first.
 * Articulations keep to the side of the heads, away from the stem.
 */
export function headMarks(
  beat: Pick<StaffBeat, "articulations" | "techniques">,
  stemDirection: StemDirection,
): TechniqueStack {
  const stack = techniqueStack(beat.techniques, stemDirection);
  if (beat.articulations.length === 0) return stack;
  const side = stemDirection === "up" ? "below" : "above";
  const articulations = beat.articulations.map((name) => ARTICULATIONS[name][side]);
  return { ...stack, [side]: [...articulations, ...stack[side]] };
}

/** Small enough to disappear on a staff line. */
const SMALL_MARKS: ReadonlySet<GlyphName> = new Set([
  "articStaccatoAbove",
  "articStaccatoBelow",
  "articTenutoAbove",
  "articTenutoBelow",
]);

/** Rounding must not push a mark on from the space in which it stands. */
const TOLERANCE = 0.1;

/** Closer to the outer lines than this, a mark still seems to stand on them. */
const LINE_MARGIN = 0.4;

/** Moves the middle of a mark outwards to the middle of a staff space; outside the staff it stays. */
function clearOfLines(middle: number, outwards: -1 | 1, lineCount: number): number {
  if (middle < -LINE_MARGIN || middle > lineCount - 1 + LINE_MARGIN) return middle;
  const spaces = outwards * (middle - 0.5) - TOLERANCE;
  return outwards * Math.ceil(spaces) + 0.5;
}

/** Marks as they stand outwards from a head. Staff spaces below the top line. */
interface MarkStack {
  /** The middle of each mark's ink. */
  readonly middles: readonly number[];
  /** The outer edge of the last one. */
  readonly end: number;
}

/**
 * Stacks marks above or below the outermost head of a beat, which stands at `steps`. `scale` is smaller for grace
 * notes.
 */
export function stackMarks(
  marks: readonly GlyphName[],
  steps: number,
  side: "above" | "below",
  lineCount: number,
  scale: number,
  metrics: EngraveMetrics,
): MarkStack {
  const outwards = side === "above" ? -1 : 1;
  let end = steps / 2 + outwards * 0.5 * scale;
  const middles = marks.map((mark) => {
    const { bbox } = glyphMetrics(mark);
    const half = ((bbox.y1 - bbox.y0) / 2) * scale;
    const middle = end + outwards * (metrics.onNoteGap * scale + half);
    const clear = SMALL_MARKS.has(mark) ? clearOfLines(middle, outwards, lineCount) : middle;
    end = clear + outwards * half;
    return clear;
  });
  return { middles, end };
}
