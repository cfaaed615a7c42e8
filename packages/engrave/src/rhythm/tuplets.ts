import { type BarModel, beatStarts, groupVoiceTuplets, type StemDirection } from "@quavrelle/model";
import type { Point, Primitive } from "@quavrelle/paint";
import { point, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { BeatLookup, BeatPlace } from "../places.ts";
import type { StemSource, TupletGroup } from "../types/measured.ts";
import { groupStemAuto, resolveStemDirection } from "./stems.ts";

/** The tuplets of a bar, voice by voice. Without `bracketHooks` only their numbers are drawn. */
export function buildTupletGroups(
  bar: BarModel,
  source: StemSource | undefined,
  bracketHooks = true,
): readonly TupletGroup[] {
  return bar.voices.flatMap((_, voiceIndex) => tupletsOfVoice(bar, voiceIndex, source, bracketHooks));
}

function tupletsOfVoice(
  bar: BarModel,
  voiceIndex: number,
  source: StemSource | undefined,
  bracketHooks: boolean,
): TupletGroup[] {
  const voice = bar.voices[voiceIndex]!;
  const { idAt, fullIds } = groupVoiceTuplets(voice);
  if (idAt.length === 0) return [];
  const starts = beatStarts(voice);
  const members: number[][] = [];
  idAt.forEach((id, beatIndex) => {
    if (id === undefined) return;
    members[id] ??= [];
    members[id].push(beatIndex);
  });
  return members.map((beatIndexes, id) => {
    const beats = beatIndexes.map((index) => voice.beats[index]!);
    const { numerator, denominator } = beats[0]!.tuplet!;
    const isFull = fullIds.has(id);
    return {
      voiceIndex,
      numerator,
      denominator,
      beats: beatIndexes.map((beatIndex) => ({ beatIndex, tick: starts[beatIndex]! })),
      endTick: starts[beatIndexes.at(-1)! + 1]!,
      isFull,
      direction: resolveStemDirection(
        beats,
        voiceIndex,
        bar.voices.length,
        groupStemAuto(source, voiceIndex, beatIndexes),
      ),
      label: tupletLabel(numerator, denominator),
      hasBracket: isFull && beats.length > 1,
      bracketHooks,
    };
  });
}

/**
 * Without those that another voice has at the same time: on tablature the stems of all voices stand in one row, and one
 * number is enough. The one that reaches further is left.
 */
export const withoutTwins = (tuplets: readonly TupletGroup[]): readonly TupletGroup[] =>
  tuplets.filter((tuplet, index) =>
    tuplets.every((other, at) => {
      const isTwin = other.beats[0]!.tick === tuplet.beats[0]!.tick && other.endTick === tuplet.endTick;
      const further = other.beats.at(-1)!.tick - tuplet.beats.at(-1)!.tick;
      return !isTwin || other.label !== tuplet.label || further < 0 || (further === 0 && at >= index);
    }),
  );

export function tupletLabel(numerator: number, denominator: number): string {
  const ratio = `${numerator}:${denominator}`;
  return SHORT_LABELS.has(ratio) ? String(numerator) : ratio;
}

/** The ratios that everybody reads from their first number. */
const SHORT_LABELS: ReadonlySet<string> = new Set([
  "2:3",
  "3:2",
  "4:6",
  "5:4",
  "6:4",
  "7:4",
  "9:8",
  "10:8",
  "11:8",
  "12:8",
  "13:8",
]);

/** The numbers and brackets of a staff bar's tuplets. */
export function emitTuplets(context: TupletContext): readonly Primitive[] {
  return context.tuplets.flatMap((tuplet) =>
    tuplet.hasBracket ? emitBracket(context, tuplet) : emitNumbersOnly(context, tuplet),
  );
}

/** Pixels from the system's top. */
export interface TupletContext {
  readonly tuplets: readonly TupletGroup[];
  readonly placeOf: BeatLookup<Pick<BeatPlace, "notes" | "notesEnd" | "stem">>;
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

/** The number at every beat: an incomplete tuplet has no bracket that could say where it ends. */
function emitNumbersOnly(context: TupletContext, tuplet: TupletGroup): readonly Primitive[] {
  const size = context.metrics.tupletNumberSize * context.pxPerSpace;
  return tuplet.beats.flatMap((beat) => {
    const place = context.placeOf(tuplet.voiceIndex, beat.beatIndex);
    return place ? [emitNumber(tuplet, place.stem, bracketY(context, tuplet, [beat]), size)] : [];
  });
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

/** The bracket's ends; undefined when none of the beats was drawn. */
function bracketSpan(context: TupletContext, { voiceIndex, beats }: TupletGroup) {
  const places = beats.flatMap(({ beatIndex }) => context.placeOf(voiceIndex, beatIndex) ?? []);
  const first = places[0];
  const last = places.at(-1);
  if (!first || !last) return undefined;
  if (!context.centerOnStems) return { left: first.notes, right: last.notesEnd };
  const half = (first.notesEnd - first.notes + last.notesEnd - last.notes) / 4;
  return { left: (first.notes + first.notesEnd) / 2 - half, right: (last.notes + last.notesEnd) / 2 + half };
}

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

/** Of a number's digit, as a fraction of its size. */
const DIGIT_ADVANCE = 0.62;

/** Of the room between a bracket and its stems: longer hooks would run into beams. */
const HOOK_SHARE = 0.8;
