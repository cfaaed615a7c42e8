import type { StemDirection } from "@quavrelle/model";
import type { Point, Primitive } from "@quavrelle/paint";
import { point, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { TupletGroup } from "../types/rhythm.ts";

type BeatX = (voiceIndex: number, beatIndex: number) => number | undefined;

/** Pixels from the system's top. */
export interface TupletContext {
  readonly tuplets: readonly TupletGroup[];
  readonly stemXOf: BeatX;
  /** Where a beat's notes begin and end. */
  readonly onNotesOf: BeatX;
  readonly postNotesOf: BeatX;
  /** Tablature: brackets stand around the stems. */
  readonly centerOnStems: boolean;
  /** How far a beat's stem reaches in a direction; undefined without a stem plan. */
  readonly stemReachOf:
    | ((voiceIndex: number, beatIndex: number, direction: StemDirection) => number | undefined)
    | undefined;
  readonly staffTop: number;
  readonly staffBottom: number;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

/** Of a number's digit, as a fraction of its size. */
const DIGIT_ADVANCE = 0.62;

/** Of the room between a bracket and its stems: longer hooks would run into beams. */
const HOOK_SHARE = 0.8;

/** Y of the line of a bracket over the given beats: beyond the staff and all their stems. */
function bracketY(context: TupletContext, tuplet: TupletGroup, beats: TupletGroup["beats"]): number {
  const { metrics, pxPerSpace: px, stemReachOf } = context;
  const { direction, voiceIndex } = tuplet;
  const outwards = direction === "up" ? -1 : 1;
  const edge = direction === "up" ? context.staffTop : context.staffBottom;
  if (!stemReachOf) {
    const stems = metrics.stemLength + metrics.beamThickness;
    return edge + outwards * (stems + metrics.tupletBracketOffset) * px;
  }
  const furthest = direction === "up" ? Math.min : Math.max;
  const reach = beats.reduce(
    (most, { beatIndex }) => furthest(most, stemReachOf(voiceIndex, beatIndex, direction) ?? most),
    edge,
  );
  return reach + outwards * metrics.tupletBracketOffset * px;
}

/** The number on the far side of the bracket's line. */
function emitNumber({ direction, label }: TupletGroup, x: number, lineY: number, size: number): Primitive {
  return text(label, x, lineY + (direction === "up" ? -size : size) / 2, size, "middle");
}

/** The bracket's ends; undefined when none of the beats was drawn. */
function bracketSpan(context: TupletContext, { voiceIndex, beats }: TupletGroup) {
  const spans = beats.flatMap(({ beatIndex }) => {
    const left = context.onNotesOf(voiceIndex, beatIndex);
    const right = context.postNotesOf(voiceIndex, beatIndex);
    return left === undefined || right === undefined ? [] : [{ left, right }];
  });
  const first = spans[0];
  const last = spans.at(-1);
  if (!first || !last) return undefined;
  if (!context.centerOnStems) return { left: first.left, right: last.right };
  const half = (first.right - first.left + last.right - last.left) / 4;
  return { left: (first.left + first.right) / 2 - half, right: (last.left + last.right) / 2 + half };
}

/** One bracket around the whole tuplet, open in the middle for its number. */
function emitBracket(context: TupletContext, tuplet: TupletGroup): readonly Primitive[] {
  const span = bracketSpan(context, tuplet);
  if (!span) return [];
  const { metrics, pxPerSpace: px } = context;
  const { left, right } = span;
  const size = metrics.tupletNumberSize * px;
  const center = (left + right) / 2;
  const y = bracketY(context, tuplet, tuplet.beats);
  const number = emitNumber(tuplet, center, y, size);

  const halfGap = (tuplet.label.length * size * DIGIT_ADVANCE) / 2 + metrics.tupletBracketOffset * px;
  if (!tuplet.bracketHooks || center - halfGap <= left) return [number];
  const hook = Math.min(size / 2, HOOK_SHARE * metrics.tupletBracketOffset * px);
  const hookY = y + (tuplet.direction === "up" ? hook : -hook);
  const stroke = (points: readonly Point[]): Primitive => ({
    kind: "path",
    role: "main",
    points,
    mode: "stroke",
    thickness: metrics.tupletBracketThickness * px,
  });
  return [
    number,
    stroke([point(left, hookY), point(left, y), point(center - halfGap, y)]),
    stroke([point(center + halfGap, y), point(right, y), point(right, hookY)]),
  ];
}

/** The number at every beat: an incomplete tuplet has no bracket that could say where it ends. */
function emitNumbersOnly(context: TupletContext, tuplet: TupletGroup): readonly Primitive[] {
  const size = context.metrics.tupletNumberSize * context.pxPerSpace;
  return tuplet.beats.flatMap((beat) => {
    const x = context.stemXOf(tuplet.voiceIndex, beat.beatIndex);
    return x === undefined ? [] : [emitNumber(tuplet, x, bracketY(context, tuplet, [beat]), size)];
  });
}

/** The numbers and brackets of a staff bar's tuplets. */
export function emitTuplets(context: TupletContext): readonly Primitive[] {
  return context.tuplets.flatMap((tuplet) =>
    tuplet.hasBracket ? emitBracket(context, tuplet) : emitNumbersOnly(context, tuplet),
  );
}
