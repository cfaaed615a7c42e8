import { type BarModel, beatStarts, type StemDirection } from "@quavrelle/model";
import { type GlyphName, glyphMetrics } from "@quavrelle/paint";
import type { EngraveMetrics } from "../metrics.ts";
import { type TechniqueStack, techniqueStack } from "../pitch/percussion.ts";
import { restOffsetOf, restSpan } from "../rhythm/rests.ts";
import { stemEndOf } from "../rhythm/stems.ts";
import type { StaffGeometry } from "../types/context.ts";
import type { ArticulationName, BeamGroup, StaffBeat, StemPlan, TupletGroup } from "../types/measured.ts";

/*
 * Articulations, and the techniques of drums: small signs that are stacked above and below the heads.
 */

/**
 * The articulations and techniques that stand above, below and on a beat's heads, nearest first.
 * Articulations keep to the side of the heads, away from the stem, unless they stand beyond its end.
 */
export function headMarks(
  beat: Pick<StaffBeat, "articulations" | "techniques" | "stemEnd">,
  stemDirection: StemDirection,
): TechniqueStack {
  const stack = techniqueStack(beat.techniques, stemDirection);
  if (beat.articulations.length === 0) return stack;
  const side = (stemDirection === "up") === (beat.stemEnd === undefined) ? "below" : "above";
  const articulations = beat.articulations.map((name) => ARTICULATIONS[name][side]);
  return { ...stack, [side]: [...articulations, ...stack[side]] };
}

const ARTICULATIONS: Readonly<
  Record<ArticulationName, { readonly above: GlyphName; readonly below: GlyphName }>
> = {
  staccato: { above: "articStaccatoAbove", below: "articStaccatoBelow" },
  accent: { above: "articAccentAbove", below: "articAccentBelow" },
  marcato: { above: "articMarcatoAbove", below: "articMarcatoBelow" },
  tenuto: { above: "articTenutoAbove", below: "articTenutoBelow" },
};

/** Where the marks on one side of a beat begin: at its outermost head, or at the end of its stem. */
export function marksStart(
  { heads, stemEnd }: Pick<StaffBeat, "heads" | "stemEnd">,
  side: Side,
  stemDirection: StemDirection,
  scale: number,
): number {
  const isAbove = side === "above";
  if (stemEnd !== undefined && isAbove === (stemDirection === "up")) return stemEnd;
  const lines = heads.map(({ steps }) => steps / 2);
  return isAbove ? Math.min(...lines) - 0.5 * scale : Math.max(...lines) + 0.5 * scale;
}

type Side = "above" | "below";

/** Stacks marks outwards from a start above or below a beat. `scale` is smaller for grace notes. */
export function stackMarks(
  marks: readonly GlyphName[],
  start: number,
  side: Side,
  lineCount: number,
  scale: number,
  metrics: EngraveMetrics,
): MarkStack {
  const outwards = side === "above" ? -1 : 1;
  let end = start;
  const middles = marks.map((mark) => {
    const { bbox } = glyphMetrics(mark);
    const half = ((bbox.y1 - bbox.y0) / 2) * scale * markSize(mark);
    if (mark === CYMBAL) end = side === "above" ? Math.min(end, 0) : Math.max(end, lineCount - 1);
    const middle = end + outwards * (metrics.onNoteGap * scale + half);
    const clear = SMALL_MARKS.has(mark) ? clearOfLines(middle, outwards, lineCount) : middle;
    end = clear + outwards * half;
    return clear;
  });
  return { middles, end };
}

/**
 * The picture of a cymbal that is struck at its edge. It is as wide as five heads: at that size, or on the staff, it
 * would be taken for lines.
 */
const CYMBAL: GlyphName = "pictEdgeOfCymbal";
const CYMBAL_SIZE = 0.45;

export const markSize = (mark: GlyphName) => (mark === CYMBAL ? CYMBAL_SIZE : 1);

/** Marks as they stand outwards from their start. Staff spaces below the top line. */
interface MarkStack {
  /** The middle of each mark's ink. */
  readonly middles: readonly number[];
  /** The outer edge of the last one. */
  readonly end: number;
}

/** Moves the middle of a mark outwards to the middle of a staff space; outside the staff it stays. */
function clearOfLines(middle: number, outwards: -1 | 1, lineCount: number): number {
  if (middle < -LINE_MARGIN || middle > lineCount - 1 + LINE_MARGIN) return middle;
  const spaces = outwards * (middle - 0.5) - TOLERANCE;
  return outwards * Math.ceil(spaces) + 0.5;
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

/**
 * Beats whose articulations would stand on the notes or rests of another voice have them at the end of their stems, if
 * no tuplet is written there. So have drums whose articulations would stand in the staff: hands are accented above it.
 */
export function clearOfOtherVoices(
  staffBeats: readonly StaffBeat[],
  { voices }: BarModel,
  { beams, tuplets, hiddenRests }: DrawnRhythm,
  { tips, candidates }: StemPlan,
  staff: StaffGeometry,
  metrics: EngraveMetrics,
): readonly StaffBeat[] {
  if (voices.length < 2) return staffBeats;
  const { lineCount } = staff;
  const starts = voices.map(beatStarts);
  const tickOf = ({ voiceIndex, beatIndex }: StaffBeat) => starts[voiceIndex]![beatIndex]!;
  return staffBeats.map((beat) => {
    const { voiceIndex, beatIndex, direction, articulations, heads } = beat;
    if (articulations.length === 0 || heads.length === 0 || beat.isGrace) return beat;
    const isOwn = (other: { readonly beatIndex: number }) => other.beatIndex === beatIndex;
    const stem = beams.findIndex((group) => group.voiceIndex === voiceIndex && group.beats.some(isOwn));
    const isNumbered = tuplets.some(
      (tuplet) =>
        tuplet.voiceIndex === voiceIndex && tuplet.direction === direction && tuplet.beats.some(isOwn),
    );
    if (stem < 0 || isNumbered) return beat;
    const [side, outwards] = direction === "up" ? (["below", 1] as const) : (["above", -1] as const);
    const start = marksStart(beat, side, direction, 1);
    const { end } = stackMarks(headMarks(beat, direction)[side], start, side, lineCount, 1, metrics);
    const isTaken = ({ steps }: { readonly steps: number }) =>
      outwards * (steps / 2 - start) > TOLERANCE - 0.5 && outwards * (steps / 2 - end) < 0.5 - TOLERANCE;
    // The rests of a voice make way for notes to its own side, and stand there close to them.
    const meetsRest = (other: StaffBeat) => {
      const { isRest, duration } = voices[other.voiceIndex]!.beats[other.beatIndex]!;
      if (!isRest || hiddenRests.has(other.voiceIndex)) return false;
      const restOffset = restOffsetOf(other.voiceIndex, voices.length - hiddenRests.size, metrics);
      const { top, bottom } = restSpan({ duration, restOffset }, staff);
      return restOffset * outwards > 0 && outwards * ((side === "below" ? top : bottom) - end) < 0;
    };
    const isInStaff = side === "below" ? start < lineCount - 1 : start > 0;
    const isCovered =
      (staff.kind === "percussion" && isInStaff) ||
      staffBeats.some(
        (other) =>
          other.voiceIndex !== voiceIndex &&
          tickOf(other) === tickOf(beat) &&
          (other.heads.some(isTaken) || meetsRest(other)),
      );
    if (!isCovered) return beat;
    return { ...beat, stemEnd: stemEndOf(beams[stem]!, beatIndex, tips[stem]!, candidates[stem]!, metrics) };
  });
}

interface DrawnRhythm {
  readonly beams: readonly BeamGroup[];
  readonly tuplets: readonly TupletGroup[];
  /** The voices whose rests are not drawn. */
  readonly hiddenRests: ReadonlySet<number>;
}
