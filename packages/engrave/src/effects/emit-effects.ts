import type { StrumDirection } from "@quavrelle/model";
import { type GlyphName, glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyph, glyphHeight, line } from "../draw.ts";
import type { BeatLookup } from "../lookups.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { drawsNoteheads, tabRhythmOffset } from "../staff-kinds.ts";
import { staffBottomOf, staffCenter } from "../staff-places.ts";
import type { AlignedStaff } from "../types/aligned.ts";
import { BelowBand } from "../types/bands.ts";
import type { BandEffect, BarEffects, EffectMark } from "../types/effects.ts";
import { bandGlyph, bandLine, bandText } from "./band-line.ts";
import { emitStrum } from "./strum.ts";
import { TEXT_GAP } from "./text-blocks.ts";

/** Pixels from the system's top. Lookups give undefined for a beat that was not drawn. */
interface EffectEmitContext {
  readonly effects: BarEffects;
  /** Where a beat's body begins, where its column begins, its stem, and the middle of its notes. */
  readonly xOf: BeatLookup<number>;
  readonly columnXOf: BeatLookup<number>;
  readonly stemXOf: BeatLookup<number>;
  readonly middleXOf: BeatLookup<number>;
  /** The height of a beat's notes. */
  readonly spanOf: BeatLookup<{ readonly top: number; readonly bottom: number }>;
  /** The ends of a beat's stem; no lookup at all on tablature. */
  readonly stemSpanOf: BeatLookup<{ readonly foot: number; readonly tip: number }> | undefined;
  readonly staff: AlignedStaff;
  readonly metrics: EngraveMetrics;
  readonly pxPerSpace: number;
}

function emitBandEffect(
  effect: BandEffect,
  leastX: number,
  context: EffectEmitContext,
): readonly Primitive[] {
  const { staff, metrics, pxPerSpace: px } = context;
  const { side, symbol } = effect;
  const beatX = context.xOf(effect.voiceIndex, effect.beatIndex);
  if (beatX === undefined) return [];
  const x = Math.max(beatX, leastX);
  const gap = metrics.effectBandPadding * px;
  if (symbol.kind === "text") {
    return [bandText(symbol.text, x, bandLine(staff, effect, gap), metrics.effectTextSize * px, side)];
  }
  const size = symbol.scale * px;
  const stackOffset = effect.stack * (glyphHeight(symbol.frame) * size + gap);
  const { y } = bandGlyph(symbol.frame, x, bandLine(staff, effect, gap + stackOffset), size, side);
  return [glyph(symbol.glyph, x, y, size)];
}

const isDynamics = ({ side, band }: BandEffect): boolean => side === "below" && band === BelowBand.dynamics;

/** Symbols stand at their beats. Levels are wide: one that follows closely waits for the end of the last. */
function emitBandEffects(context: EffectEmitContext): readonly Primitive[] {
  const primitives: Primitive[] = [];
  const freeFrom: number[] = [];
  for (const effect of context.effects.bands) {
    const { stack } = effect;
    const isLevel = isDynamics(effect);
    const leastX = (isLevel ? freeFrom[stack] : undefined) ?? Number.NEGATIVE_INFINITY;
    for (const symbol of emitBandEffect(effect, leastX, context)) {
      primitives.push(symbol);
      if (!isLevel || symbol.kind !== "glyph") continue;
      freeFrom[stack] = symbol.x + (glyphAdvance(symbol.glyph) + TEXT_GAP) * symbol.size;
    }
  }
  return primitives;
}

/**
 * The strokes of a tremolo cross the stem half-way between the notes and its tip. A whole note carries them where
 * its stem would be, towards the middle of the staff.
 */
function emitTremolo(
  strokes: GlyphName,
  voiceIndex: number,
  beatIndex: number,
  context: EffectEmitContext,
): readonly Primitive[] {
  const { staff, metrics, pxPerSpace: px } = context;
  const stemMiddle = (metrics.stemLength / 2) * px;
  const stem = context.stemSpanOf?.(voiceIndex, beatIndex);
  const notes = context.spanOf(voiceIndex, beatIndex);
  if (stem) {
    const x = context.stemXOf(voiceIndex, beatIndex);
    // The heads of a chord cover the stem between them.
    const covered = notes ? notes.bottom - notes.top : 0;
    const free = stem.foot + Math.sign(stem.tip - stem.foot) * covered;
    return x === undefined ? [] : [glyph(strokes, x, (free + stem.tip) / 2, px)];
  }
  const x = context.middleXOf(voiceIndex, beatIndex);
  if (x === undefined || !notes) return [];
  if (!drawsNoteheads(staff.kind)) {
    return [glyph(strokes, x, staffBottomOf(staff) + tabRhythmOffset(metrics) * px + stemMiddle, px)];
  }
  const isHigh = notes.top + notes.bottom < 2 * staffCenter(staff);
  return [glyph(strokes, x, isHigh ? notes.bottom + stemMiddle : notes.top - stemMiddle, px)];
}

/** A cross through the whole staff. */
function emitDeadSlap(x: number, { staff, metrics, pxPerSpace: px }: EffectEmitContext): Primitive[] {
  const right = x + metrics.deadSlapWidth * px;
  const bottom = staffBottomOf(staff);
  const thickness = metrics.deadSlapThickness * px;
  return [line(x, staff.top, right, bottom, thickness), line(x, bottom, right, staff.top, thickness)];
}

function emitStrumOf(
  direction: StrumDirection,
  voiceIndex: number,
  beatIndex: number,
  context: EffectEmitContext,
): readonly Primitive[] {
  const { staff, metrics, pxPerSpace: px } = context;
  const left = context.columnXOf(voiceIndex, beatIndex);
  if (left === undefined) return [];
  const span = context.spanOf(voiceIndex, beatIndex) ?? { top: staff.top, bottom: staffBottomOf(staff) };
  return emitStrum(left + (metrics.strumArrowSize * px) / 2, direction, span, metrics, px);
}

function emitMark(
  { mark, voiceIndex, beatIndex }: EffectMark,
  context: EffectEmitContext,
): readonly Primitive[] {
  if (mark.kind === "tremolo") return emitTremolo(mark.glyph, voiceIndex, beatIndex, context);
  if (mark.kind === "strum") return emitStrumOf(mark.direction, voiceIndex, beatIndex, context);
  const x = context.xOf(voiceIndex, beatIndex);
  return x === undefined ? [] : emitDeadSlap(x, context);
}

/** The band symbols of a staff bar, then its marks. */
export function emitEffects(context: EffectEmitContext): readonly Primitive[] {
  return [...emitBandEffects(context), ...context.effects.marks.flatMap((mark) => emitMark(mark, context))];
}
