import type { TempoChange } from "@quavrelle/model";
import { glyphAdvance } from "@quavrelle/paint";
import { glyphHeight, text } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { textWidth } from "../text.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand } from "../types/bands.ts";
import type { TempoLayout } from "../types/effects.ts";
import type { TempoRamp } from "../types/plans.ts";
import { bandGlyph, bandLine, bandTextY } from "./band-line.ts";
import { TEXT_GAP, type TextBlock } from "./text-blocks.ts";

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
export const tempoLine = (staff: AlignedStaff, metrics: EngraveMetrics, px: number): number =>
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
