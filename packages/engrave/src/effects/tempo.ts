import type { TempoChange } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { glyphHeight, text } from "../draw.ts";
import type { EngraveMetrics } from "../options.ts";
import { textWidth } from "../text.ts";
import type { AlignedBar, AlignedStaff } from "../types/aligned.ts";
import { AboveBand } from "../types/bands.ts";
import type { TempoLayout } from "../types/effects.ts";
import type { TempoRamp } from "../types/plans.ts";
import { bandGlyph, bandLine, bandTextY } from "./band-line.ts";
import { emitRamps, type MarkBox } from "./tempo-ramps.ts";

const NO_TEMPO: TempoLayout = { marks: [], ramps: [], height: 0 };
const NOTE = "metNoteQuarterUp";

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

export function measureTempo(
  changes: readonly TempoChange[] | undefined,
  ramps: readonly TempoRamp[] | undefined,
  metrics: EngraveMetrics,
): TempoLayout {
  if (!changes?.length && !ramps?.length) return NO_TEMPO;
  const widthOf = (content: string) => textWidth(content, metrics.tempoTextSize, metrics.textAdvanceRatios);
  const marks = (changes ?? []).map(({ position, bpm, label }) => {
    const name = label?.trim() ? `${label.trim()} ` : undefined;
    const value = ` = ${bpm}`;
    return { position, bpm, label: name, labelWidth: widthOf(name ?? ""), value, valueWidth: widthOf(value) };
  });
  const pieces = (ramps ?? []).map(({ from, to, markIndex, continues, ...ramp }) => {
    const word = ramp.word && ` ${ramp.word}`;
    return { from, to, markIndex, continues, word, wordWidth: widthOf(word ?? "") };
  });
  const height = glyphHeight(NOTE) * metrics.tempoNoteScale + metrics.effectBandPadding;
  return { marks, ramps: pieces, height };
}

/** Tempo marks with their ramps. */
export function emitTempo(
  { marks, ramps }: TempoLayout,
  bar: AlignedBar,
  staff: AlignedStaff,
  metrics: EngraveMetrics,
  pxPerSpace: number,
): readonly Primitive[] {
  if (marks.length === 0 && ramps.length === 0) return [];
  const textSize = metrics.tempoTextSize * pxPerSpace;
  const noteSize = metrics.tempoNoteScale * pxPerSpace;
  const noteWidth = glyphAdvance(NOTE) * noteSize;
  const place = { side: "above", band: AboveBand.tempo } as const;
  const lineY = bandLine(staff, place, metrics.effectBandPadding * pxPerSpace);
  const textY = bandTextY(lineY, textSize);

  const primitives: Primitive[] = [];
  const boxes: MarkBox[] = [];
  for (const { position, label, labelWidth, value, valueWidth } of marks) {
    const x = bar.contentX + position * bar.contentWidth;
    const noteX = label ? x + labelWidth * pxPerSpace : x - noteWidth / 2;
    if (label) primitives.push(text(label, x, textY, textSize));
    primitives.push(bandGlyph(NOTE, noteX, lineY, noteSize), text(value, noteX + noteWidth, textY, textSize));
    const right = noteX + noteWidth + valueWidth * pxPerSpace;
    boxes.push({ position, left: label ? x : noteX, right });
  }
  return [...primitives, ...emitRamps(ramps, bar, boxes, textY, metrics, pxPerSpace)];
}
