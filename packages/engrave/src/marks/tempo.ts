import type { MasterBarModel, TempoChange } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { dashedRun, glyphHeight, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { AlignedBar, AlignedStaff, TempoRamp } from "../types/aligned.ts";
import { AboveBand, type TempoLayout } from "../types/marks.ts";
import { bandGlyph, bandLine, bandTextY } from "./bands.ts";
import { TEXT_GAP, type TextBlock } from "./texts.ts";

const NO_TEMPO: TempoLayout = { marks: [], ramps: [], height: 0 };
const NOTE = "metNoteQuarterUp";

/** Between the words and the note sign, in staff spaces. */
const LABEL_GAP = 0.4;

/** The first bar's tempo changes: the song's own tempo comes first unless a change stands at the start. */
export function withInitialTempo(
  changes: readonly TempoChange[] | undefined,
  songBpm: number,
  songLabel: string | undefined,
): readonly TempoChange[] {
  if (changes?.some((change) => change.position === 0)) return changes;
  const initial = { position: 0, bpm: songBpm, ...(songLabel?.trim() && { label: songLabel }) };
  return [initial, ...(changes ?? [])];
}

/** The line that tempo marks stand on. */
const tempoLine = (staff: AlignedStaff, metrics: EngraveMetrics, px: number): number =>
  bandLine(staff, { side: "above", band: AboveBand.tempo }, metrics.effectBandPadding * px);

export function measureTempo(
  changes: readonly TempoChange[] | undefined,
  ramps: readonly TempoRamp[] | undefined,
  metrics: EngraveMetrics,
): TempoLayout {
  if (!changes?.length && !ramps?.length) return NO_TEMPO;
  const widthOf = (content: string) => textWidth(content, metrics.tempoTextSize, metrics.textAdvanceRatios);
  const marks = (changes ?? []).map(({ position, bpm, label }) => {
    const name = label?.trim() || undefined;
    const value = ` = ${bpm}`;
    const labelWidth = name ? widthOf(name) + LABEL_GAP : 0;
    return { position, bpm, label: name, labelWidth, value, valueWidth: widthOf(value) };
  });
  const pieces = (ramps ?? []).map(({ from, to, markIndex, continues, ...ramp }) => {
    const word = ramp.word && ` ${ramp.word}`;
    return { from, to, markIndex, continues, word, wordWidth: widthOf(word ?? "") };
  });
  const height = glyphHeight(NOTE) * metrics.tempoNoteScale + metrics.effectBandPadding;
  return { marks, ramps: pieces, height };
}

/** A tempo mark, followed by the word of the gradual change that begins there. */
interface TempoBlock extends TextBlock {
  /** Fraction of the bar. */
  readonly position: number;
  /** Without that word. */
  readonly markWidth: number;
}

/** The room that the tempo marks of a bar need side by side, in staff spaces. */
export const tempoWidth = ({ marks, ramps }: TempoLayout, metrics: EngraveMetrics): number =>
  marks.reduce((sum, mark) => sum + mark.labelWidth + mark.valueWidth, 0) +
  marks.length * (glyphAdvance(NOTE) * metrics.tempoNoteScale + TEXT_GAP) +
  ramps.reduce((sum, ramp) => sum + ramp.wordWidth, 0);

export function tempoBlocks(
  { contentX, contentWidth, ornaments: { tempo } }: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  px: number,
): readonly TempoBlock[] {
  if (tempo.marks.length === 0) return [];
  const textSize = metrics.tempoTextSize * px;
  const noteSize = metrics.tempoNoteScale * px;
  const noteWidth = glyphAdvance(NOTE) * noteSize;
  const bottom = tempoLine(staff, metrics, px);
  const textY = bandTextY(bottom, textSize);
  return tempo.marks.map(({ position, label, labelWidth, value, valueWidth }, index) => {
    const start = contentX + position * contentWidth;
    const x = label ? start : start - noteWidth / 2;
    const noteOffset = labelWidth * px;
    const markWidth = noteOffset + noteWidth + valueWidth * px;
    const wordWidth = tempo.ramps.find((ramp) => ramp.markIndex === index)?.wordWidth ?? 0;
    return {
      x,
      leastX: Math.min(x, contentX),
      width: markWidth + wordWidth * px,
      top: bottom - glyphHeight(NOTE) * noteSize,
      bottom,
      position,
      markWidth,
      draw: (left) => [
        ...(label ? [text(label, left + noteOffset - LABEL_GAP * px, textY, textSize, "end")] : []),
        bandGlyph(NOTE, left + noteOffset, bottom, noteSize),
        text(value, left + noteOffset + noteWidth, textY, textSize),
      ],
    };
  });
}

/** What a tempo mark covers. Pixels. */
interface MarkBox {
  /** Fraction of the bar. */
  readonly position: number;
  readonly left: number;
  readonly right: number;
}

/**
 * The dashes of gradual tempo changes, from the mark where each begins to the one where it ends. Before
 * `leastX` stand the tempo marks of earlier bars.
 */
export function emitRamps(
  bar: AlignedBar,
  marks: readonly MarkBox[],
  leastX: number,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  const { ramps } = bar.ornaments.tempo;
  if (ramps.length === 0) return [];
  const textSize = metrics.tempoTextSize * pxPerSpace;
  const textY = bandTextY(tempoLine(staff, metrics, pxPerSpace), textSize);
  const xAt = (position: number) => bar.contentX + position * bar.contentWidth;
  const dash = metrics.spannerDashLength * pxPerSpace;
  const gap = metrics.spannerDashGap * pxPerSpace;
  const thickness = metrics.spannerLineThickness * pxPerSpace;
  return ramps.flatMap(({ from, to, markIndex, word, wordWidth, continues }) => {
    const x = (markIndex === undefined ? undefined : marks[markIndex]?.right) ?? Math.max(xAt(from), leastX);
    const lineX = x + wordWidth * pxPerSpace + gap / 2;
    const endMark = marks.findLast((mark) => mark.position === to);
    const endX = continues ? bar.contentX + bar.contentWidth : (endMark?.left ?? xAt(to)) - gap;
    const words = word ? [text(word, x, textY, textSize)] : [];
    return [...words, ...dashedRun(lineX, endX, textY, { dash, gap, thickness })];
  });
}

interface PlacedChange {
  readonly bar: number;
  /** Within its bar. */
  readonly index: number;
  readonly change: TempoChange;
}

/** The pieces of the ramp from one tempo to the next, one for each bar that it crosses. */
function piecesOf(from: PlacedChange, to: PlacedChange): [bar: number, piece: TempoRamp][] {
  const pieces: [number, TempoRamp][] = [];
  for (let bar = from.bar; bar <= to.bar; bar += 1) {
    const start = bar === from.bar ? from.change.position : 0;
    const end = bar === to.bar ? to.change.position : 1;
    if (end <= start) continue;
    const isFirst = pieces.length === 0;
    const piece: TempoRamp = {
      from: start,
      to: end,
      continues: bar !== to.bar,
      word: isFirst ? (to.change.bpm > from.change.bpm ? "accel." : "rit.") : undefined,
      markIndex: isFirst && bar === from.bar ? from.index : undefined,
    };
    pieces.push([bar, piece]);
  }
  return pieces;
}

/** The gradual tempo changes of every bar that has any. */
export function tempoRampsOf(
  masterBars: readonly MasterBarModel[],
): ReadonlyMap<number, readonly TempoRamp[]> {
  const changes = masterBars.flatMap(({ tempoChanges = [] }, bar) =>
    tempoChanges.map((change, index): PlacedChange => ({ bar, index, change })),
  );
  const ramps = new Map<number, TempoRamp[]>();
  for (const [index, from] of changes.entries()) {
    const to = changes[index + 1];
    if (!from.change.isLinear || !to || to.change.bpm === from.change.bpm) continue;
    for (const [bar, piece] of piecesOf(from, to)) {
      const pieces = ramps.get(bar);
      if (pieces) pieces.push(piece);
      else ramps.set(bar, [piece]);
    }
  }
  return ramps;
}
