import {
  type BarModel,
  type BeatModel,
  beatStarts,
  type Chord,
  type SoundChange,
  showsDiagram,
  type VoiceModel,
} from "@quavrelle/model";
import type { Primitive } from "@quavrelle/paint";
import { text, textWidth } from "../draw.ts";
import { bodyX } from "../heads.ts";
import type { EngraveMetrics } from "../metrics.ts";
import { wrapLine } from "../page-texts.ts";
import { cellOnTimeX } from "../places.ts";
import { drawsForStrumming, drawsOnStaves } from "../staves.ts";
import type { StaffBarScene } from "../types/aligned.ts";
import {
  AboveBand,
  type AboveBandName,
  type BandHeights,
  type CentredText,
  type EffectContext,
  type MeasureMark,
  type Syllable,
  type TextBlock,
} from "../types/marks.ts";
import type { MeasuredBar } from "../types/measured.ts";
import { bandLine, NO_BANDS_ABOVE, raise } from "./bands.ts";
import { chordDiagramSize, emitChordDiagram, showsChordName } from "./chord-diagram.ts";
import { gmProgramName } from "./gm-programs.ts";
import { isHyphenated, withoutHyphen } from "./lyrics.ts";
import { repeatsLabel } from "./spanners.ts";
import { hasTextsIn, PHRASE_GAP, TEXT_GAP } from "./texts.ts";

/** The texts, timers, chords, lyrics and sound changes of a bar. */
export const beatTexts: MeasureMark = (bar, context, metrics) => {
  const { placements, above } = measureBeatText(bar, context, metrics, context.isFirstBar);
  if (placements.length === 0) return null;
  return {
    bands: above.flatMap((height, band) => (height > 0 ? { side: "above", band, height } : [])),
    texts: (scene) => placements.flatMap((placement) => beatTextBlock(placement, scene) ?? []),
    room: (measured, next) => beatTextRoom(placements, measured, next),
    overhangs: (measured) => placements.flatMap((text) => (overhangs(measured, text) ? text.band : [])),
    centred: placements.filter(({ align }) => align === "center"),
  };
};

/** A block of text, or a chord diagram, at one beat. Lengths in staff spaces. */
interface Placement extends CentredText {
  readonly lines: readonly string[];
  readonly size: number;
  readonly align: "left" | "center";
  readonly lineGap: number;
  /** 0: without a frame. */
  readonly framePadding: number;
  readonly diagram: Chord | undefined;
}

interface BeatTextLayout {
  readonly placements: readonly Placement[];
  readonly above: BandHeights;
}

const NO_BEAT_TEXT: BeatTextLayout = { placements: [], above: NO_BANDS_ABOVE };

/** A placement without its beat. */
type Block = Omit<Placement, "voiceIndex" | "beatIndex" | "width">;

const textBlock = (
  band: AboveBandName,
  lines: readonly string[],
  size: number,
  align: Block["align"],
): Block => ({
  band: AboveBand[band],
  lines,
  size,
  align,
  lineGap: 0,
  framePadding: 0,
  diagram: undefined,
});

/** Elapsed time as minutes and seconds: "1:05". */
export function timerText(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

function chordBlock(chord: Chord, context: EffectContext, metrics: EngraveMetrics): Block | undefined {
  const hasName = showsChordName(chord);
  const name = textBlock("chord", hasName ? [chord.name] : [], metrics.chordNameSize, "center");
  if (!context.chordDiagramsInScore) return hasName ? name : undefined;
  return hasName || showsDiagram(chord) ? { ...name, diagram: chord } : undefined;
}

/** What a beat carries, in drawing order. */
function blocksOf(beat: BeatModel, context: EffectContext, metrics: EngraveMetrics): Block[] {
  const blocks: Block[] = [];
  if (drawsOnStaves("standard", context)) {
    if (beat.text?.trim() && !repeatsLabel(beat.text, beat)) {
      const lines = wrapLine(beat.text, metrics.beatTextSize, context.widestText, metrics);
      const text = textBlock("beatText", lines, metrics.beatTextSize, "left");
      blocks.push({ ...text, lineGap: metrics.lyricsLineGap });
    }
    if (beat.showTimer && beat.timer !== undefined) {
      const timer = textBlock("timer", [timerText(beat.timer)], metrics.timerTextSize, "center");
      blocks.push({ ...timer, framePadding: metrics.timerPadding });
    }
  }
  if (beat.chord && drawsForStrumming("standard", context)) {
    const chord = chordBlock(beat.chord, context, metrics);
    if (chord) blocks.push(chord);
  }
  if (beat.lyrics?.some((line) => line !== "") && drawsOnStaves("tab", context)) {
    const lyrics = textBlock("lyrics", beat.lyrics, metrics.lyricsTextSize, "center");
    blocks.push({ ...lyrics, lineGap: metrics.lyricsLineGap });
  }
  return blocks;
}

/** The sound changes of a bar by the beat that first sounds so, the last one where several meet. */
function soundChangeBeats(
  voice: VoiceModel,
  changes: readonly SoundChange[],
  isFirstBar: boolean,
): ReadonlyMap<number, SoundChange> {
  const starts = beatStarts(voice).slice(0, -1);
  const length = beatStarts(voice).at(-1)!;
  const byBeat = new Map<number, SoundChange>();
  for (const change of changes) {
    // The track begins with this sound anyway.
    if (starts.length === 0 || (isFirstBar && change.position === 0)) continue;
    const beat = starts.findIndex((start) => start >= change.position * length - 1e-6);
    byBeat.set(beat < 0 ? starts.length - 1 : beat, change);
  }
  return byBeat;
}

/** The size of a block, in staff spaces. */
function blockSize(
  { lines, size, lineGap, framePadding, diagram }: Block,
  metrics: EngraveMetrics,
): { readonly width: number; readonly height: number } {
  if (diagram) return chordDiagramSize(diagram, metrics);
  const widths = lines.map((line) => textWidth(line, size, metrics.textAdvanceRatios));
  return {
    width: Math.max(0, ...widths) + 2 * framePadding,
    height: lines.length * size + (lines.length - 1) * lineGap + 2 * framePadding,
  };
}

/** In drawing order. */
export function measureBeatText(
  bar: BarModel,
  context: EffectContext,
  metrics: EngraveMetrics,
  isFirstBar: boolean,
): BeatTextLayout {
  const placements: Placement[] = [];
  let above = NO_BANDS_ABOVE;
  const place = (voiceIndex: number, beatIndex: number, block: Block) => {
    const { width, height } = blockSize(block, metrics);
    above = raise(above, block.band, height + metrics.effectBandPadding);
    placements.push({ ...block, voiceIndex, beatIndex, width });
  };

  const [mainVoice] = bar.voices;
  if (bar.soundChanges && mainVoice && drawsOnStaves("standard", context)) {
    for (const [beatIndex, change] of soundChangeBeats(mainVoice, bar.soundChanges, isFirstBar)) {
      const name = change.label || gmProgramName(change.midiProgram);
      place(0, beatIndex, textBlock("soundChange", [name], metrics.beatTextSize, "left"));
    }
  }
  for (const [voiceIndex, { beats }] of bar.voices.entries()) {
    for (const [beatIndex, beat] of beats.entries()) {
      if (!beat.text && !beat.showTimer && !beat.chord && !beat.lyrics) continue;
      for (const block of blocksOf(beat, context, metrics)) place(voiceIndex, beatIndex, block);
    }
  }
  return placements.length > 0 ? { placements, above } : NO_BEAT_TEXT;
}

/**
 * The width of the texts side by side, for the band that needs most and goes on in the next bar. Centred ones have
 * made their beats wide enough.
 */
function beatTextRoom(placements: readonly Placement[], bar: MeasuredBar, next: MeasuredBar): number {
  const widths = new Map<number, number>();
  for (const { band, width, align } of placements) {
    if (align === "center" || !hasTextsIn(next, band)) continue;
    const gap = isShort(width) ? TEXT_GAP : PHRASE_GAP;
    widths.set(band, (widths.get(band) ?? 0) + width + gap);
  }
  return widths.size > 0 ? bar.leftPad + Math.max(...widths.values()) : 0;
}

/** In staff spaces: a word, or as much as "1 e + a". */
const isShort = (width: number): boolean => width < 5;

/** Whether a text reaches into the next bar when its own gets no more room than it needs. */
function overhangs(
  { columns, rightPad }: MeasuredBar,
  { align, voiceIndex, beatIndex, width }: Placement,
): boolean {
  if (align !== "left") return false;
  const start = columns.findIndex(({ cells }) =>
    cells.some((cell) => !cell.isGrace && cell.voiceIndex === voiceIndex && cell.beatIndex === beatIndex),
  );
  return start >= 0 && columns.slice(start).reduce((room, column) => room + column.width, rightPad) < width;
}

/** Where a text would like to begin; undefined when its beat was not drawn. */
function wantedX(
  { voiceIndex, beatIndex, align, width }: Placement,
  { staffBar, staff, pxPerSpace: px }: StaffBarScene,
): number | undefined {
  for (const placed of staffBar.columns) {
    const cell = placed.column.cells.find(
      (candidate) =>
        !candidate.isGrace && candidate.voiceIndex === voiceIndex && candidate.beatIndex === beatIndex,
    );
    if (!cell) continue;
    // What is written over a whole bar's rest holds from the start of the bar.
    if (placed.restX !== undefined) return placed.x;
    return align === "left"
      ? bodyX(placed, px)
      : cellOnTimeX(cell, placed, staff.kind, px) - (width * px) / 2;
  }
  return undefined;
}

function emitPlacement(
  placement: Placement,
  x: number,
  y: number,
  height: number,
  metrics: EngraveMetrics,
  px: number,
): readonly Primitive[] {
  const { diagram, framePadding, lineGap } = placement;
  if (diagram) return emitChordDiagram({ chord: diagram, x, y, metrics, pxPerSpace: px });

  const inset = framePadding * px;
  const size = placement.size * px;
  const width = placement.width * px;
  // Fonts differ from the estimated width: what stands over its beat must be centred by the painter.
  const [textX, anchor] = placement.align === "center" ? ([x + width / 2, "middle"] as const) : [x + inset];
  const isSung = placement.band === AboveBand.lyrics;
  const lines = placement.lines.flatMap((line, index) => {
    if (!line) return [];
    const lineY = y + inset + index * (size + lineGap * px) + size / 2;
    return [text(isSung ? withoutHyphen(line) : line, textX, lineY, size, anchor)];
  });
  if (inset <= 0) return lines;
  const thickness = metrics.timerFrameThickness * px;
  return [{ kind: "rect", role: "main", x, y, width, height, filled: false, thickness }, ...lines];
}

/** Undefined when the beat was not drawn. */
function beatTextBlock(placement: Placement, scene: StaffBarScene): TextBlock | undefined {
  const { staff, metrics, pxPerSpace: px } = scene;
  const x = wantedX(placement, scene);
  if (x === undefined) return undefined;
  const height = blockSize(placement, metrics).height * px;
  const place = { side: "above", band: placement.band } as const;
  const bottom = bandLine(staff, place, metrics.effectBandPadding * px);
  const top = bottom - height;
  const draw = (left: number) => emitPlacement(placement, left, top, height, metrics, px);
  const block = { x, leastX: x, width: placement.width * px, top, bottom, draw };
  if (placement.align === "left") return { ...block, isPhrase: true, isShort: isShort(placement.width) };
  return placement.band === AboveBand.lyrics
    ? { ...block, syllables: syllablesOf(placement, top, metrics, px) }
    : block;
}

function syllablesOf(
  { lines, size, lineGap }: Placement,
  top: number,
  metrics: EngraveMetrics,
  px: number,
): readonly Syllable[] {
  return lines.map((line, index) => ({
    width: textWidth(withoutHyphen(line), size * px, metrics.textAdvanceRatios),
    y: top + (index * (size + lineGap) + size / 2) * px,
    size: size * px,
    isHyphenated: isHyphenated(line),
  }));
}
