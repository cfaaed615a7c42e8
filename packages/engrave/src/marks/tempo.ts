import type { MasterBarModel, TempoChange } from "@quavrelle/model";
import { glyphAdvance, type Primitive } from "@quavrelle/paint";
import { dashedRun, glyphHeight, text, textWidth } from "../draw.ts";
import type { EngraveMetrics } from "../metrics.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import type { TempoRamp } from "../types/context.ts";
import { AboveBand, type MeasureMark, type TextBlock } from "../types/marks.ts";
import { bandGlyph, bandLine, bandTextY } from "./bands.ts";
import { hasTextsIn, TEXT_GAP } from "./texts.ts";

const PLACE = { side: "above", band: AboveBand.tempo } as const;
const NOTE = "metNoteQuarterUp";

/** Between the words and the note sign, in staff spaces. */
const LABEL_GAP = 0.4;

/** Between a tempo and the word of the gradual change that begins there, in staff spaces. */
const WORD_GAP = 0.8;

/** Tempo marks, and the dashes of gradual changes between them. */
export const tempo: MeasureMark = (_, { masterBar }, metrics) => {
  const { tempoChanges, tempoRamps } = masterBar.context;
  const layout = measureTempo(tempoChanges, tempoRamps, metrics);
  const { marks, height } = layout;
  if (height === 0) return null;
  const width = tempoWidth(layout, metrics);
  return {
    bands: [{ ...PLACE, height }],
    ...(marks.length > 0 && { texts: (scene) => tempoBlocks(layout, scene) }),
    // A mark that is not the first must not be read as that of the next bar.
    room: ({ leftPad }, next) =>
      width > 0 && (marks.length > 1 || hasTextsIn(next, PLACE.band)) ? leftPad + width : 0,
    overhangs: ({ leftPad, minWidth }) =>
      marks.length > 0 && leftPad + width > minWidth ? [PLACE.band] : [],
    lines: (scene, xs, leastX) => emitRamps(layout, scene, xs, leastX),
  };
};

interface TempoMarkLayout {
  /** Fraction of the bar. */
  readonly position: number;
  readonly bpm: number;
  readonly label: string | undefined;
  readonly labelWidth: number;
  readonly value: string;
  readonly valueWidth: number;
}

interface TempoRampLayout {
  readonly from: number;
  readonly to: number;
  /** The tempo mark that the ramp starts at, when it stands in this bar. */
  readonly markIndex: number | undefined;
  readonly word: string | undefined;
  readonly wordWidth: number;
  readonly continues: boolean;
}

interface TempoLayout {
  readonly marks: readonly TempoMarkLayout[];
  readonly ramps: readonly TempoRampLayout[];
  readonly height: number;
}

const NO_TEMPO: TempoLayout = { marks: [], ramps: [], height: 0 };

function measureTempo(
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
    const wordWidth = ramp.word ? WORD_GAP + widthOf(ramp.word) : 0;
    return { from, to, markIndex, continues, word: ramp.word, wordWidth };
  });
  const height = glyphHeight(NOTE) * metrics.tempoNoteScale + metrics.effectBandPadding;
  return { marks, ramps: pieces, height };
}

/** The room that the tempo marks of a bar need side by side, in staff spaces. */
const tempoWidth = ({ marks, ramps }: TempoLayout, metrics: EngraveMetrics): number =>
  marks.reduce((sum, mark) => sum + mark.labelWidth + mark.valueWidth, 0) +
  marks.length * (glyphAdvance(NOTE) * metrics.tempoNoteScale + TEXT_GAP) +
  ramps.reduce((sum, ramp) => sum + ramp.wordWidth, 0);

/** The width of a mark without the word of the gradual change that begins there. Pixels. */
const markWidth = (
  { labelWidth, valueWidth }: TempoMarkLayout,
  { metrics, pxPerSpace: px }: StaffBarScene,
): number => labelWidth * px + glyphAdvance(NOTE) * (metrics.tempoNoteScale * px) + valueWidth * px;

/** The line that tempo marks stand on. */
const tempoLine = ({ staff, metrics, pxPerSpace }: StaffBarScene): number =>
  bandLine(staff, PLACE, metrics.effectBandPadding * pxPerSpace);

function tempoBlocks({ marks, ramps }: TempoLayout, scene: StaffBarScene): readonly TextBlock[] {
  const { metrics, pxPerSpace: px } = scene;
  const { contentX, contentWidth } = scene.bar;
  const textSize = metrics.tempoTextSize * px;
  const noteSize = metrics.tempoNoteScale * px;
  const noteWidth = glyphAdvance(NOTE) * noteSize;
  const bottom = tempoLine(scene);
  const textY = bandTextY(bottom, textSize);
  return marks.map((mark, index) => {
    const { position, label, labelWidth, value } = mark;
    const start = contentX + position * contentWidth;
    const x = label ? start : start - noteWidth / 2;
    const noteOffset = labelWidth * px;
    const wordWidth = ramps.find((ramp) => ramp.markIndex === index)?.wordWidth ?? 0;
    return {
      x,
      leastX: Math.min(x, contentX),
      width: markWidth(mark, scene) + wordWidth * px,
      top: bottom - glyphHeight(NOTE) * noteSize,
      bottom,
      draw: (left) => [
        ...(label ? [text(label, left + noteOffset - LABEL_GAP * px, textY, textSize, "end")] : []),
        bandGlyph(NOTE, left + noteOffset, bottom, noteSize),
        text(value, left + noteOffset + noteWidth, textY, textSize),
      ],
    };
  });
}

/** The dashes of gradual tempo changes, from the mark where each begins to the one where it ends. */
function emitRamps(
  { marks, ramps }: TempoLayout,
  scene: StaffBarScene,
  markXs: readonly number[],
  leastX: number,
): readonly Primitive[] {
  if (ramps.length === 0) return [];
  const { bar, metrics, pxPerSpace } = scene;
  const textSize = metrics.tempoTextSize * pxPerSpace;
  const textY = bandTextY(tempoLine(scene), textSize);
  const xAt = (position: number) => bar.contentX + position * bar.contentWidth;
  const dash = metrics.spannerDashLength * pxPerSpace;
  const gap = metrics.spannerDashGap * pxPerSpace;
  const thickness = metrics.spannerLineThickness * pxPerSpace;
  return ramps.flatMap(({ from, to, markIndex, word, wordWidth, continues }) => {
    const mark = markIndex === undefined ? undefined : marks[markIndex];
    // From the bar before, the dashes go on at once.
    const start = from === 0 && !bar.isHead ? bar.x : xAt(from);
    const x = mark ? markXs[markIndex!]! + markWidth(mark, scene) : Math.max(start, leastX);
    const lineX = x + wordWidth * pxPerSpace + gap / 2;
    const endMark = marks.findLastIndex((candidate) => candidate.position === to);
    const endX = continues ? bar.contentX + bar.contentWidth : (markXs[endMark] ?? xAt(to)) - gap;
    const words = word ? [text(word, x + WORD_GAP * pxPerSpace, textY, textSize)] : [];
    return [...words, ...dashedRun(lineX, endX, textY, { dash, gap, thickness })];
  });
}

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
